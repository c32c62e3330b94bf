#include "frontend/startup/files/activefiles.h"
#include "frontend/startup/files/procedurechecks.h"
#include "frontend/startup/files/restartpoint.h"
#include "records/dataheader.h"
#include "testing/frontend/laboratory.h"

namespace {

using namespace frontend;
using records::Mode;
using test::must, test::putFile, test::Step;
using testing::ElementsAre;

// A data file built from the format's offsets, of a channel with 5 A in charge and 10 A in discharge. The
// step of each record is that of its section.
class DataFile
{
public:
    DataFile &header(int subLevel = 0)
    {
        if (m_header >= 0)
            put(m_header + offsetof(records::HeaderType, NextHdr), qint32(bytes.size() + 1));
        m_header = bytes.size();
        ++m_sections;
        const auto pointer = qint32(m_header + 416 + 1);
        bytes.append(platform::bytesOf(records::HeaderType{.ChDataPtr = pointer,
                                                           .dataPtr = pointer + 330 + 64,
                                                           .brdPtr = pointer + 330,
                                                           .SubLvl = quint16(subLevel)}));
        bytes.append(platform::bytesOf(records::ChParm{.chg = {.Imax = 5}, .dis = {.Imax = 10}, .maxV = 5}));
        bytes.append(platform::bytesOf(records::BrdTypeStruct{.minorTic = 1250}));
        return *this;
    }

    // Each with a chunk that continues it.
    DataFile &records(int first, int last, Mode mode = Mode::Charge)
    {
        for (int number = first; number <= last; ++number) {
            const qsizetype at = bytes.size() + 8;
            bytes.append(264, 0).append(264, 0x7F);
            put(at + 1, quint8(mode));
            put(at + 3, qint32(number));
            put(at + 7, quint8(m_sections - 1));
            put(at + 29, counted);
            put(at + 222, qint32(number));
        }
        return *this;
    }

    static constexpr qint64 counted = 65535LL * 360000;

    void put(qsizetype at, auto value) { bytes.replace(at, sizeof value, platform::bytesOf(value)); }

    QByteArray bytes;

private:
    qsizetype m_header = -1;
    int m_sections = 0;
};

TEST(RestartPoint, IsFoundInItsSection)
{
    test::Laboratory lab;
    lab.bind();
    DataFile file;
    file.header().records(1, 5).header().records(6, 9).header().records(10, 12).header(2);
    const QString path = putFile("C:\\Cell.001", file.bytes + "torn");
    for (const auto [asked, found, section] :
         {std::array{0, 12, 3}, {1, 1, 1}, {5, 5, 1}, {7, 7, 2}, {10, 10, 3}, {99, 12, 3}}) {
        const RestartPoint point = must(ReadRestartPoint(path, asked));
        EXPECT_EQ(std::pair(point.cycle, point.step), std::pair(found, section)) << asked;
    }
    EXPECT_EQ(must(GetDataFileSubLevel(path)), 2);

    for (const int backwards : {1, -5}) {
        file.put(offsetof(records::HeaderType, NextHdr), backwards);
        EXPECT_EQ(must(GetDataFileSubLevel(putFile(path, file.bytes))), 0);
    }
    EXPECT_FALSE(ReadRestartPoint(putFile(path, file.bytes.left(100)), 0));
    EXPECT_FALSE(ReadRestartPoint(putFile(path, DataFile().header().bytes), 0));
}

TEST(RestartPoint, TakesOffTheZeroPointOfAWaveform)
{
    test::Laboratory lab;
    lab.bind();
    DataFile file;
    file.header().records(1, 1);
    constexpr int status = 416 + 330 + 64 + 8;
    constexpr qint64 zeroPoint = (1LL << 62) - 1;
    std::vector<double> capacities;
    for (const qint64 ticks : {file.counted, file.counted + zeroPoint}) {
        file.put(status + offsetof(records::chInfoType, amp_ticks), ticks);
        capacities.push_back(must(ReadRestartPoint(putFile("C:\\Cell.001", file.bytes), 0)).capacity);
    }
    EXPECT_GT(capacities[0], 0);
    EXPECT_NEAR(capacities[1], capacities[0], 1e-6);
}

TEST(RestartPoint, HasTheScaleOfTheLastChargeOrDischarge)
{
    test::Laboratory lab;
    lab.bind();
    DataFile file;
    file.header().records(1, 1).records(2, 2, Mode::Suspended);
    file.header().records(3, 3, Mode::Rest).records(4, 4, Mode::Discharge).records(5, 9, Mode::Problem);
    file.records(10, 10, Mode::DigitalOutput);
    const QString path = putFile("C:\\Cell.001", file.bytes);
    const double charged = must(ReadRestartPoint(path, 1)).capacity;
    EXPECT_GT(charged, 0);
    for (const auto &[record, factor] : {std::pair(2, 1), {3, 1}, {4, 2}, {9, 2}, {10, 2}})
        EXPECT_NEAR(must(ReadRestartPoint(path, record)).capacity, factor * charged, 1e-6) << record;
}

TEST(RestartPoint, ClosesNoFileButItsOwn)
{
    test::Laboratory lab;
    lab.setKey(u"System_Settings", u"ChannelNumberOffset", "100");
    lab.load();
    std::vector<int> closed;
    const test::StandIn close(dll::FlushCloseDataFile, [&](int channel, int) { closed.push_back(channel); });
    for (const char *path :
         {"C:\\v1.2\\Cell 3.5V.000103", "C:\\Cell.dat", "C:\\Cell.000100", "C:\\a.000101\\Cell"})
        (void)ReadRestartPoint(path, 0);
    EXPECT_THAT(closed, ElementsAre(2));

    settings().SystemType = 1;
    EXPECT_EQ(LocateActiveFile("a.b.000229"), paths().SysPath + "\\active\\B001\\a.b.000229");
}

TEST(ProcedureChecks, FollowEachSubroutineOnce)
{
    test::Laboratory lab;
    lab.bind();
    const auto call = [](const char *name) { return Step("SubRout ", "", name); };
    constexpr char warm[] = "Reference performance test at 25 °C, Łódź";
    lab.putProcedure("Ping", {call("Pong"), call("Pong"), Step("Chg Func", "", "EXTERNAL")});
    lab.putProcedure("Pong", {call("Ping"), call("Missing"), call("Ping")});
    lab.putProcedure("Outer", {call("Ping"), call(warm)});
    lab.putProcedure(warm, {Step("EnvChmbr", "", "25")}, "Warm");

    struct Case {
        const char *name;
        bool usesChamber, external, calls;
    };
    for (const Case &c :
         {Case{"QuickCheck", false, false, false}, Case{" Ping ", false, true, true},
          Case{"Outer", true, true, true}, Case{"..\\Procedur\\Outer", false, false, false}}) {
        const ProcedureFindings found = examineProcedure(c.name);
        EXPECT_EQ(std::tuple(found.usesChamber, found.external, found.deepest > 1),
                  std::tuple(c.usesChamber, c.external, c.calls))
            << c.name;
    }
    EXPECT_THAT(missingSubroutines("Outer"), ElementsAre("Missing.000"));
    EXPECT_THAT(missingSubroutines("Missing"), testing::IsEmpty()) << "nothing calls it";

    const QString folder = sample::rootPath + "\\Procedur\\";
    putFile(folder + "RegimeFiles\\Week.reg", "QuickCheck.000\r\nOuter.000\r\nx\r\n");
    EXPECT_TRUE(must(RegimeUsesEnvChamber("Week.reg")));
    EXPECT_FALSE(RegimeUsesEnvChamber("Missing.reg").has_value());
    EXPECT_EQ(ReadProcDescriptionText(folder + warm + ".000"), "Warm");
}

} // namespace
