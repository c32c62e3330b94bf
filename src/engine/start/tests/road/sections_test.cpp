#include "engine/start/tests/road/startfixture.h"

#include "engine/base/recording/datapaths.h"
#include "engine/start/files/archive.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/continuation.h"
#include "engine/start/files/readback.h"
#include "engine/start/files/testfile.h"
#include "formats/datafile/readdatafile.h"
#include "platform/files/file.h"
#include "platform/time/datetime.h"
#include "records/devices/auxiliary.h"
#include "records/devices/chambermode.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/smartbattery/scans.h"
#include "records/vocabulary.h"
#include "testing/fulldisk.h"

#include <numeric>

namespace engine::start {
namespace {

using namespace records;
using platform::bytesOf;

enum HeaderOffset { DataPtr = 32, SMBhdrPtr = 42, NextHdr = 46, LastHdr = 62, CallDataPt = 66, CANPtr = 146 };

// A channel's data file without a board: the sections come from MakeTestFile, the points from the test.
class Sections : public testing::Test
{
protected:
    explicit Sections(const TesterSetup &setup = {.auxBoards = 1}, int channel = 2)
        : bench(linkedApi(), setup), channel(channel)
    {}

    void prepare()
    {
        bench.initialize();
        LoadPosXX();
        putProcedure({rest(), endStep()});
        SetChannelProcName(channel, "Plain.000");
        SetChannelDataFileName(channel, "Cell." + base::FormatChannelNumber(channel));
    }

    Result<void> tryToAddSection(int SMRFlag, int StSubFlag, int SubLvl)
    {
        position.SMRFlag = u8(SMRFlag);
        position.StSubFlag = u8(StSubFlag);
        position.SubLvl = u16(SubLvl);
        chInfoType status{.Rec_Number = m_lastRecord};
        return MakeTestFile(channel, must(readProcedureFile(procedureFile)), {}, status);
    }

    void startProgramAgain()
    {
        StorePosXX(channel);
        LoadPosXX();
    }

    // Returns the offset of its header.
    qint32 addSection(int SMRFlag = 0, int StSubFlag = 0, int SubLvl = 0)
    {
        must(tryToAddSection(SMRFlag, StSubFlag, SubLvl));
        return position.HdrPtr - 1;
    }

    // `variable` goes into a chain of two chunks, behind an item of another kind.
    void addPoints(int count, std::optional<float> variable = {})
    {
        for (; count > 0; --count) {
            const u8 RF1 = variable ? 0x84 : 4;
            const dtType point{platform::now(), {.RF1 = RF1, .Rec_Number = ++m_lastRecord, .Tag = '4'}};
            QByteArray bytes = bytesOf(point).toByteArray();
            if (variable) {
                const QByteArray head = bytes.first(8) + QByteArray::fromHex("00 40 0100 0401 0000");
                bytes += head + QByteArray::fromHex("0900f800").leftJustified(248, 3);
                bytes += head
                         + (QByteArray::fromHex("03030303 03000400") + bytesOf(*variable).toByteArray())
                               .leftJustified(248, 0);
            }
            must(platform::appendToFile(dataFilePath(channel), bytes));
        }
    }

    QByteArray file() const { return contentOf(dataFilePath(channel)); }
    qint32 target(qint32 header, int field) const { return valueAt<qint32>(file(), header + field) - 1; }

    std::vector<int> recordsRead() const
    {
        formats::TReadDataFile reader(dataFilePath(channel));
        std::vector<int> numbers;
        for (formats::TTimeData point; reader.LoadNextTimeData(point) == formats::Delivered;)
            numbers.push_back(int(point.RecNum));
        EXPECT_EQ(reader.GetNoBugs(), 0);
        return numbers;
    }

    static std::vector<int> upTo(int last)
    {
        std::vector<int> numbers(last);
        std::iota(numbers.begin(), numbers.end(), 1);
        return numbers;
    }

    Bench bench;
    const int channel;
    VBPositionData &position = bench.positions[channel];

private:
    qint32 m_lastRecord = 0;
};

struct Layout {
    int systemType;
    const char *path;
    const char *procedureCopy;
    int Chan, HiChByte;
    bool archivesCopy;
};

class SectionsBySystem : public Sections, public testing::WithParamInterface<Layout>
{
protected:
    SectionsBySystem() : Sections({.systemType = GetParam().systemType, .channels = 264}, 258) {}
};

TEST_P(SectionsBySystem, LieWhereTheSystemKeepsThem)
{
    const Layout &layout = GetParam();
    bench.settings.ChannelsPerGroup = 128;
    bench.extParams[channel].BrdNr = 1;
    bench.extParams[channel].BrdPos = 3;
    prepare();
    keepProcedureCopy(channel, contentOf(procedureFile));
    addSection();
    addPoints(2);

    const QByteArray bytes = contentOf(activeFolder + "\\" + layout.path);
    const qint32 status = target(0, DataPtr) + 8;
    EXPECT_EQ(
        std::tuple(valueAt<qint32>(bytes, 74), valueAt<u8>(bytes, status), valueAt<u8>(bytes, status + 235)),
        std::tuple(layout.systemType, layout.Chan, layout.HiChByte));
    if (layout.systemType != 2) { // no reader knows its files
        EXPECT_EQ(recordsRead(), upTo(2));
    }
    EXPECT_THAT(findFiles(activeFolder + "\\TestPro", "*"), ElementsAre(layout.procedureCopy));

    EXPECT_TRUE(ArchiveChannelFiles(channel));
    EXPECT_EQ(contentOf(archive + "\\Cell." + base::FormatChannelNumber(channel)), bytes);
    EXPECT_EQ(findFiles(archive + "\\TestPro", "*").size(), layout.archivesCopy);
    EXPECT_THAT(findFiles(activeFolder + "\\TestPro", "*"), ElementsAre());
}

INSTANTIATE_TEST_SUITE_P(, SectionsBySystem,
                         testing::Values(Layout{0, "Cell.259", "Cell.759", 11, 0, true},
                                         Layout{1, "B002\\Cell.0259", "Cell.LC0259", 2, 1, false},
                                         Layout{2, "B002\\Cell.259", "Cell.LC0259", 2, 1, false},
                                         Layout{3, "B002\\Cell.0259", "Cell.LC0259", 2, 1, false},
                                         Layout{4, "Cell.259", "Cell.759", 11, 0, true},
                                         Layout{5, "Cell.259", "Cell.759", 11, 0, true},
                                         Layout{6, "Cell.259", "Cell.759", 11, 0, true},
                                         Layout{7, "Cell.259", "Cell.759", 11, 0, true}),
                         [](const auto &each) { return std::to_string(each.param.systemType); });

TEST_F(Sections, OneThatIsTornOrNotLinkedIsTakenOutWhenTheProgramStarts)
{
    prepare();
    addSection();
    addPoints(3);
    const QByteArray whole = file();
    const FilePointer current = position.HdrPtr;
    addSection(1, 1, 1);
    const QByteArray linked = file(), unlinked = whole + linked.sliced(whole.size());
    position.HdrPtr = current;
    // After a power cut the link may be there alone, or zeros in place of the rest.
    for (const QByteArray &left :
         {unlinked, unlinked + QByteArray(300, 0), unlinked.chopped(100), unlinked.chopped(3000),
          linked.chopped(1), linked.first(whole.size() + 100), linked.first(whole.size()),
          linked.first(whole.size()).leftJustified(linked.size(), 0),
          linked.chopped(3000).leftJustified(linked.size(), 0)}) {
        putFile(dataFilePath(channel), left);
        startProgramAgain();
        EXPECT_EQ(file(), whole) << left.size() - whole.size() << " bytes of it";
    }
}

TEST_F(Sections, LoseNoPointWithTheirLinkOrToADamagedHeader)
{
    prepare();
    addSection();
    addPoints(3);
    const qint32 second = addSection(1, 1, 1);
    for (const int beyondEnd : {1 << 30, 1000}) {
        addPoints(5);
        const QByteArray whole = file();
        position.HdrPtr = 1;
        putFile(dataFilePath(channel), QByteArray(whole).replace(NextHdr, 4, QByteArray(4, 0)));
        startProgramAgain();
        EXPECT_EQ(file(), whole);

        const auto place = FilePointer(whole.size() + beyondEnd);
        const QByteArray damaged = QByteArray(whole).replace(second + DataPtr, 4, platform::bytesOf(place));
        putFile(dataFilePath(channel), damaged);
        startProgramAgain();
        EXPECT_EQ(file(), damaged) << beyondEnd;
        putFile(dataFilePath(channel), whole);
    }
}

TEST_F(Sections, AreNotSeenInTheCANFramesOfDataPoints)
{
    prepare();
    addSection(0, 0, 1);
    const dtType point{platform::now(), {.RF1 = 0x84, .Rec_Number = 1, .Tag = '4'}};
    const QByteArray bytes = bytesOf(point).toByteArray();
    const auto identifier = qint32(file().size() + 4 * bytes.size()); // the size that the file will have
    const QByteArray chunk = bytes.first(8) + QByteArray::fromHex("0040 0100 1c00 0000 0100 1800")
                             + QByteArray(12, 1) + bytesOf(identifier).toByteArray()
                             + QByteArray::fromHex("0801");
    must(platform::appendToFile(dataFilePath(channel), bytes + chunk.leftJustified(bytes.size(), 0)));
    addPoints(2);
    const QByteArray whole = file();
    startProgramAgain();
    EXPECT_EQ(file(), whole);
}

TEST_F(Sections, LinkForwardInOrderAndBackToTheCaller)
{
    prepare();
    std::vector<qint32> headers;
    // The start, two calls, a restart in the inner one, a return, and an archived test that goes on there.
    for (const auto &[SMRFlag, StSubFlag, SubLvl] :
         {std::tuple(0, 0, 0), {1, 129, 1}, {1, 129, 2}, {1, 0, 2}, {1, 2, 1}, {3, 0, 0}}) {
        headers.push_back(addSection(SMRFlag, StSubFlag, SubLvl));
        addPoints(2);
    }

    const int callers[] = {-1, 0, 1, 1, 0, 0};
    const int calledAt[] = {-1, 1, 2, 2, 1, 1};
    for (int index = 0; index < 6; ++index) {
        EXPECT_EQ(target(headers[index], NextHdr), index < 5 ? headers[index + 1] : -1) << index;
        EXPECT_EQ(target(headers[index], LastHdr), index ? headers[callers[index]] : -1) << index;
        EXPECT_EQ(target(headers[index], CallDataPt), index ? headers[calledAt[index]] - 256 : -1) << index;
    }
    EXPECT_EQ(position.SubLvl, 1);
    EXPECT_EQ(recordsRead(), upTo(12));
}

TEST_F(Sections, OneThatCannotBeWrittenLeavesTheFileAsItWas)
{
    prepare();
    addSection();
    addPoints(1);
    const QByteArray before = file();
    {
        const FullDisk disk(before.size() + 1000);
        EXPECT_FALSE(tryToAddSection(1, 0, 0));
    }
    EXPECT_EQ(file(), before);
    EXPECT_EQ(position.HdrPtr, 1);

    constexpr qint64 nearlyTwoGiB = (1LL << 31) - 1000;
    must(must(platform::File::open(dataFilePath(channel), platform::File::Mode::Update))
             .truncate(nearlyTwoGiB));
    EXPECT_FALSE(tryToAddSection(1, 0, 0));
    EXPECT_EQ(must(platform::fileSize(dataFilePath(channel))), nearlyTwoGiB);
}

TEST_F(Sections, HoldTheTareTheSmartBatteryAndOneCopyOfTheCANProfile)
{
    bench.settings.Smart_Battery_Boards = bench.settings.CAN_Channels = 1;
    bench.settings.Initialization_Screen = 10;
    prepare();
    position.AddInitInfo = 10;
    position.SMBbrd = position.CANpos = 1;
    position.SMBpos = 4;
    base::arrays().smbStatus[0].Pos[4].HeaderData[0] = 'h';
    base::arrays().smbHeaderSetup[0].Pos[4].next_addrs = 's';
    base::arrays().canPositions.resize(1);
    base::arrays().canPositions[0].ProfileName = "Pack.ini";
    putFile(Bench::rootPath + "\\CAN\\Pack.ini", "[Common]");
    base::arrays().auxAssignments[channel] = {.NrInput = {1, 0, 0, 1}, .AbsAuxPos = {1, 18}};
    bench.auxBoards[0].Panel[1].Kind = 4;
    bench.auxBoards[0].Panel[1].Input[1].Cal = {.slope = 2, .offset = 14};
    bench.status[channel].aux_data = {.AsWords = {500, 100}};
    addSection();
    constexpr int sharesSignals = 3;
    bench.positions[sharesSignals].CANpos = 1;
    SetChannelDataFileName(sharesSignals, "Other." + base::FormatChannelNumber(sharesSignals));
    chInfoType status{};
    must(MakeTestFile(sharesSignals, must(readProcedureFile(procedureFile)), {}, status));
    bench.status[channel].aux_data.AsWords[1] = 300;
    const qint32 second = addSection(1);

    const QByteArray bytes = file();
    for (const qint32 section : {0, second})
        EXPECT_EQ(bytes.sliced(target(section, 88), 8), QByteArray::fromHex("0a00 0000 0000 6b00"));
    EXPECT_EQ(valueAt<qint32>(bytes, 92), 100);
    EXPECT_EQ(std::tuple(bytes[target(0, SMBhdrPtr)], bytes[target(0, 138)], valueAt<u16>(bytes, 203)),
              std::tuple('h', 's', 3));
    EXPECT_EQ(target(0, 138) - target(0, 134), 8648);
    EXPECT_EQ(bytes.sliced(target(0, CANPtr), 8), "[Common]");
    EXPECT_EQ(target(second, CANPtr), target(0, CANPtr));

    base::arrays().initialData[channel] = {};
    must(RestoreInitialTareData(channel));
    EXPECT_EQ(+base::arrays().initialData[channel].Initial10Data.Ptare[1], 107);
}

TEST_F(Sections, HoldTheProfileThatTheChamberControllerNamesByItsPath)
{
    bench.settings.Environmental_Chamber = records::CanChamberPerChannel;
    prepare();
    position.CANpos = quint16(channel + 1);
    const QString profile = Bench::rootPath + "\\CAN\\CANTemp.CAN";
    putFile(profile, "[Common]");
    putFile(Bench::sysPath + "\\EVType62.ini", ("[General_Settings]\nCAN_Profile=" + profile).toLatin1());
    addSection();
    EXPECT_EQ(file().sliced(target(0, CANPtr), 8), "[Common]");
}

TEST_F(Sections, AreCutBehindARecordAndItsChunks)
{
    prepare();
    addSection();
    addPoints(2);
    addPoints(1, 1.5f);
    const qsizetype firstSection = file().size();
    addSection(1);
    addPoints(3000);
    addPoints(1, 2.5f);
    const QByteArray whole = file();
    EXPECT_EQ(+must(ReadLastDataRecord(channel)).Rec_Number, 3004);

    struct Case {
        int number, kept;
        float variable;
    };
    for (const Case &c : {Case{3004, 3004, 2.5}, Case{9999, 3004, 2.5}, Case{0, 3004, 2.5},
                          Case{3003, 3003, 1.5}, Case{4, 4, 1.5}, Case{2, 2, 0}, Case{3, 3, 1.5}}) {
        putFile(dataFilePath(channel), whole);
        position.HdrPtr = 0;
        bench.positionExts[channel].VarF[0] = 0;
        must(TruncateDataFileAtRecord(dataFilePath(channel), c.number));
        must(WalkDataFileHeaders(channel));
        EXPECT_EQ(recordsRead(), upTo(c.kept)) << c.number;
        EXPECT_EQ(+bench.positionExts[channel].VarF[0], c.variable) << c.number;
    }
    EXPECT_EQ(file().size(), firstSection);
    EXPECT_EQ(target(0, NextHdr), -1);
    EXPECT_EQ(position.Flags, 0x10);
}

} // namespace
} // namespace engine::start
