#include "engine/base/timing/clocks.h"
#include "engine/devices/smb4/link/boardsender.h"
#include "engine/devices/smb4/link/receiver.h"
#include "records/smartbattery/smb4fields.h"
#include "testing/support.h"

using namespace engine::devices::smb4;
using testing::ElementsAre;

namespace {

// A board without socket and threads. Position 0 reads a word, a word and a string of four bytes.
struct Smb4Board : testing::Test {
    Smb4Board()
    {
        setup.SMB4Setup.Settings = {.num_fields = 3,
                                    .ScanList = {{0x16, 8, 2, 2}, {0x16, 9, 2, 2}, {0x16, 0x20, 4, 3}}};
        setup.SMB4Setup.SWSettings.ScanList[1].ErrorVal = 0xABCD;
        records::computeOffsets(setup.SMB4Setup);
        position.setSetup(setup);
    }

    void hear(const QByteArray &hex) { handleDatagram(board, 0, QByteArray::fromHex(hex)); }

    void hearScan(const QByteArray &fields, const QByteArray &status = "02", const QByteArray &age = "0000")
    {
        hear("0000 0200 0000" + status + "000000000000000000" + age + "00000000" + fields);
    }

    std::array<int, 3> statuses() const
    {
        const TClientDataStat all = position.GetScanData().fields;
        return {all[0], all[1], all[2]};
    }

    // A turn of the sender, after enough real time for the ages that it looks at.
    void serve(qint64 nowMs, int afterMs = 1)
    {
        platform::sleepMs(afterMs);
        sender.serve(nowMs);
        platform::sleepMs(1);
    }

    ServerBoard board{{}};
    TSMB4PosStatus &position = board.positions[0];
    PositionSetup setup;
    std::vector<int> sent;
    BoardSender sender{board,
                       0,
                       {.send =
                            [this](const TSMB4CMD &command) {
                                board.noteSent(command.CMD == MessageType::Ping ? ServerBoard::Pings
                                                                                : ServerBoard::Commands);
                                sent.push_back(int(command.CMD));
                            },
                        .answersEcho = [] { return false; },
                        .log = [](const QString &) {}}};
};

const QByteArray goodScan = "160802A60B 160902D039 16200341424300";

TEST_F(Smb4Board, JudgesEachFieldOfAScan)
{
    struct Case {
        QByteArray fields, age;
        std::array<int, 3> statuses;
    };
    for (const Case &c : {Case{goodScan, "1027", {1, 1, 1}}, Case{goodScan, "1127", {3, 3, 3}},
                          Case{"170802A60B 160982D039 16200341424300", "0000", {3, 3, 1}},
                          Case{"160801A60B 160A02D039 16200341424300", "0000", {3, 3, 1}},
                          Case{"160802A60B 160902D0", "0000", {1, 3, 3}}}) {
        hearScan(goodScan);
        const qint64 complete = position.times().LastReadAllData_us;
        platform::sleepMs(1);
        hearScan(c.fields, "02", c.age);
        EXPECT_EQ(statuses(), c.statuses) << c.fields.data();
        EXPECT_EQ(position.times().LastReadAllData_us > complete, c.statuses[1] == 1);
        EXPECT_EQ(fieldWord(setup.SMB4Setup, 1, position.GetScanData().scan),
                  c.statuses[1] == 1 ? 14800 : 0xABCD);
    }
    EXPECT_EQ(position.GetScanData().scan.RawData[13], 0) << "a byte of the scan before";
}

TEST_F(Smb4Board, AFieldBeyondTheScanIsInvalidAndANewListForgetsTheOldScan)
{
    hearScan(goodScan);
    setup.SMB4Setup.Settings.ScanList[1].data_offset = 1020;
    setup.SMB4Setup.Settings.ScanList[2].data_offset = 60000;
    position.setSetup(setup);
    EXPECT_THAT(statuses(), ElementsAre(0, 0, 0));
    hearScan(QByteArray("160802A60B").leftJustified(2040, '0') + "160902D039");
    EXPECT_THAT(statuses(), ElementsAre(1, 3, 3));
}

TEST_F(Smb4Board, NoFieldStaysValidThatIsNoLongerRead)
{
    hearScan(goodScan);
    const PosStatus later = position.GetScanData(position.times().LastData_us + 10'001'000);
    EXPECT_EQ(later.fields[1], InvalidField);
    EXPECT_EQ(fieldWord(setup.SMB4Setup, 1, later.scan), 0xABCD);
    EXPECT_THAT(statuses(), ElementsAre(1, 1, 1));
    board.markUnreachable();
    EXPECT_THAT(statuses(), ElementsAre(3, 3, 3));
    hearScan(goodScan);
    hearScan(goodScan, "04");
    EXPECT_THAT(statuses(), ElementsAre(3, 3, 3));

    setup.plugin.QSCI_Configured = true;
    position.setSetup(setup);
    hearScan(goodScan);
    EXPECT_THAT(statuses(), ElementsAre(3, 3, 3)) << "not converted by the plug-in";
}

TEST_F(Smb4Board, WhatAFailedPluginNoLongerConvertsIsNoValue)
{
    setup.plugin.QSCI_Configured = setup.plugin.QSCI_Loaded = true;
    position.setSetup(setup);
    position.notePluginFailed();
    hearScan(goodScan);
    EXPECT_THAT(statuses(), ElementsAre(3, 3, 3));
}

TEST_F(Smb4Board, AListThatNeverArrivedIsSentAgain)
{
    const auto listsSent = [&](bool commandsWait) {
        int lists = 0;
        for (int pass = 0; pass < 40; ++pass)
            lists += position.supervise(commandsWait) == TSMB4PosStatus::Supervision::SendScanList;
        return lists;
    };
    hearScan({}, "01");
    EXPECT_EQ(listsSent(true), 1);
    EXPECT_EQ(listsSent(false), 1);
    hearScan(goodScan);
    EXPECT_EQ(listsSent(false), 0);
}

TEST_F(Smb4Board, GoesBackToItsListWhenItsHeaderStaysIncomplete)
{
    using enum TSMB4PosStatus::Supervision;
    setup.SMB4HeaderSetup = setup.SMB4Setup;
    setup.SMB4HeaderSetup.Settings.read_delay = 1000;
    position.setSetup(setup);
    const qint64 before = engine::base::PerfCounterUs();
    position.SetState(PositionState::HeaderListSent);
    const qint64 after = engine::base::PerfCounterUs();
    hearScan("160802A60B 160982D039 16200341424300");
    EXPECT_EQ(position.supervise(false, before + 10'999'999), Nothing);
    EXPECT_EQ(position.supervise(false, after + 11'000'000), SendScanList);
    EXPECT_EQ(position.times().LastHdrData_us, 0);
    hearScan(goodScan);
    EXPECT_THAT(statuses(), ElementsAre(1, 1, 1));
}

TEST_F(Smb4Board, OnlyADataPointUsesUpANewScan)
{
    hearScan(goodScan, "01");
    EXPECT_FALSE(position.TakeNewData(true));
    hearScan(goodScan);
    EXPECT_TRUE(position.TakeNewData(false));
    EXPECT_TRUE(position.TakeNewData(true));
    EXPECT_FALSE(position.TakeNewData(true));
}

// A record without a scan repeats the last one.
TEST_F(Smb4Board, LeavesNoOldReadingsForTheDataFile)
{
    const auto taken = [&](bool IsDP) -> int {
        const std::optional<TSMB4ScanData> scan = position.TakeNewData(IsDP);
        return scan ? fieldWord(setup.SMB4Setup, 1, *scan) : -1;
    };
    const auto loseServer = [&] { board.markUnreachable(); };
    const auto stopModuleBehindAScan = [&] {
        hearScan(goodScan);
        hearScan({}, "04");
    };
    for (const std::function<void()> &lose : {std::function<void()>(loseServer), {stopModuleBehindAScan}}) {
        hearScan(goodScan);
        EXPECT_EQ(taken(true), 14800);
        lose();
        EXPECT_EQ(taken(false), 0xABCD);
        EXPECT_EQ(taken(true), 0xABCD);
        EXPECT_EQ(taken(true), -1);
    }
}

TEST_F(Smb4Board, TakesTheRepliesToReads)
{
    struct Case {
        quint8 asked, before;
        const char *reply;
        int status;
        const char *data;
    };
    for (const Case &c : {Case{2, 1, "643412", 2, "3412"}, Case{8, 1, "6403010203", 2, "010203"},
                          Case{8, 1, "640801", 255, ""}, Case{2, 1, "69", 5, ""}, Case{2, 1, "00", 10, ""},
                          Case{2, 20, "0A", 20, ""}, Case{2, 1, "65", 255, ""}}) {
        position.ResetReadStatus(c.before, c.asked);
        hear(QByteArray("0000 0300 0000") + c.reply);
        TSMB4ReadData read;
        EXPECT_TRUE(position.hasNewReadData());
        position.GetReadData(read);
        EXPECT_EQ(read.Status, c.status) << c.reply;
        EXPECT_EQ(QByteArrayView(read.Data).first(read.NumOfBytes).toByteArray().toHex(), c.data);
    }
}

TEST(Smb4Fields, AreConvertedByTheirFormat)
{
    struct Case {
        quint16 format;
        const char *bytes;
        double value;
    };
    for (const Case &c : {Case{12, "A60B", 25.05}, Case{3, "FEFF", -2}, Case{2, "FEFF", 65534},
                          Case{5, "FEFF", 65279}, Case{8, "18FCFF", -1}, Case{10, "FF", 2.55},
                          Case{0, "0100000000000000FF", 1}, Case{13, "215A", 0}, Case{14, "01", 0}}) {
        const QByteArray bytes = QByteArray::fromHex(c.bytes);
        TSMB4Setup list{.Settings = {.ScanList = {{.storage_space = quint16(bytes.size())}}},
                        .SWSettings = {.ScanList = {{.FormatType = c.format}}}};
        TSMB4ScanData scan{};
        std::ranges::copy(bytes, scan.RawData.begin() + 3);
        EXPECT_NEAR(fieldValue(list, 0, scan), c.value, 1e-9) << c.format;
    }
}

TEST(Smb4Commands, AreAsLongAsWhatTheyCarry)
{
    EXPECT_EQ(datagramOf({}).toHex(), "0001ff000000");
    EXPECT_EQ(datagramOf(scanListCommand(3, {.num_fields = 64})).size(), 737);
    EXPECT_EQ(datagramOf(readCommand(3, {.NumOfBytes = 200})).size(), 20);
    EXPECT_EQ(datagramOf(writeCommand(3, {.NumOfBytes = 256})).size(), 276);
}

TEST_F(Smb4Board, SendsACommandWhenTheOneBeforeIsAnsweredOrOverdue)
{
    int queued = 0;
    while (board.QueueServerCmd({0, MessageType::StopScan}))
        ++queued;
    EXPECT_EQ(queued, 199);

    const auto serveAnswering = [&](qint64 nowMs, int afterMs = 1) {
        platform::sleepMs(1);
        hearScan(goodScan);
        serve(nowMs, afterMs);
    };
    for (const qint64 now : {1000, 1020, 1040, 1600, 2019})
        serveAnswering(now);
    EXPECT_THAT(sent, ElementsAre(255, 248));
    serveAnswering(2020);
    serveAnswering(2040);
    EXPECT_THAT(sent, ElementsAre(255, 248, 255, 248));
    hear("0000 0500 0000");
    serveAnswering(2060, 12);
    EXPECT_THAT(sent, ElementsAre(255, 248, 255, 248, 248));
}

TEST_F(Smb4Board, ASilentBoardIsLostAtItsTwentyFirstTimeOutAndAskedForItsDataWhenBack)
{
    hearScan(goodScan);
    serve(1000);
    platform::sleepMs(200);
    for (int turn = 1; turn <= 21; ++turn) {
        EXPECT_EQ(board.SMB4BoardState, BoardState::Normal);
        serve(1000 + turn);
    }
    EXPECT_EQ(board.SMB4BoardState, BoardState::NotResponding);
    serve(1501);
    EXPECT_EQ(position.GetScanData().scan.ClientInfo.Status_Client, 254);

    hearScan(goodScan);
    for (const qint64 now : {3500, 3501, 3520}) {
        EXPECT_EQ(board.SMB4BoardState == BoardState::Normal, now == 3520);
        serve(now);
        hearScan(goodScan);
    }
    EXPECT_THAT(sent, ElementsAre(255, 255, 255, 252));
}

} // namespace
