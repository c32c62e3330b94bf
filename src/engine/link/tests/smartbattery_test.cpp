#include "engine/base/neighbours/exec.h"
#include "engine/base/state/arrays.h"
#include "engine/base/stores/configstores.h"
#include "engine/link/firmware/download.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/fieldvalues.h"
#include "engine/link/smartbattery/requests.h"
#include "engine/link/smartbattery/scanning.h"
#include "engine/link/tests/linkbench.h"
#include "platform/time/clock.h"
#include "records/position.h"

using namespace engine;
using namespace engine::link;
using namespace test;
using namespace std::chrono_literals;
using simulator::SmartBatteryBoard;

namespace {

constexpr int position = 2;
constexpr quint8 device = 0x16;

// One board of each generation; channel 0 is wired to the one under test and scans registers 8 and 9.
struct SmartBatteries : testing::Test {
    SmartBatteries()
    {
        bench.settings.Smart_Battery_Boards = bench.settings.SMB2_Boards = bench.settings.SMB3_Boards = 1;
        bench.settings.SMBPingDelay = 0;
        bench.settings.Smart_Battery_Timeout = 20'000; // for a reply that is sure to come
        bench.settings.PosponeSMBerror = 1;
        bench.addBoard();
        for (int index = 0; index < 3; ++index)
            boards.push_back(&bench.addSmartBatteryBoard(index, index == 1 ? Bench::Transport::Ethernet
                                                                           : Bench::Transport::Udp));
        bench.open();
        wireTo(2);
    }

    void wireTo(int smbBoard)
    {
        smb = smbBoard;
        bench.positions[0].SMBbrd = quint8(smb + 1);
        bench.positions[0].SMBpos = position;
        records::TSMBPosSettings &setup = smbSetupOf(smb, position);
        setup.num_of_fields = 2;
        setup.Pos[0] = {.Register = 8,
                        .ByteCount = 2,
                        .DataType = 2,
                        .Device = device,
                        .AccessDelay = 50,
                        .InvalidMarker = -1,
                        .ValueType = 12};
        setup.Pos[1] = {.Register = 9, .ByteCount = 2, .DataType = 6, .Device = device, .InvalidMarker = -1};
        must(base::StoreSMBSetup(false));
        battery([](auto &battery) { battery.registers = {{8, "\x8C\x0B"}, {9, "\x01\x02"}}; });
        SendSmbScanList(smb, position);
    }

    void battery(const std::function<void(SmartBatteryBoard::Position &)> &change)
    {
        boards[smb]->with([&](SmartBatteryBoard &board) { change(board.positions[position]); });
    }

    void poll() { PollTester(qint16(1 + smb), 0, 7); }
    records::TSMBPosStatus &status() { return smbStatusOf(smb, position); }
    QByteArray scanned() { return scannedBytes(smb, position).toByteArray().toHex(); }

    LinkBench bench;
    std::vector<simulator::SimulatedSmartBatteryBoard *> boards;
    int smb = 0;
};

TEST_F(SmartBatteries, OfEachGenerationGetTheirListAndBringItsFields)
{
    static int announced, supervised;
    neighbours::exec().MarkSmbDataReady = [](int, int each) { announced += each == position; };
    neighbours::exec().superviseChan = [](int) { ++supervised; };
    bench.positions[0].Stat = records::ChannelState::Active;
    for (int index = 0; index < 3; ++index) {
        wireTo(index);
        const QByteArray list = lastRequest(*boards[index], 10);
        EXPECT_EQ(list.mid(8, 15),
                  "SBCNFG"
                      + QByteArray::fromHex(index ? "2f00 0a 0004 010216 32" : "2f00 0a 0004 010216 00"));
        EXPECT_EQ(list.mid(index ? 50 : 26, 16), QByteArray::fromHex("0802020e05000016 0902021205040016"));

        announced = supervised = 0;
        poll();
        EXPECT_EQ(scanned(), "8c0b0201");
        EXPECT_NEAR(ChannelSmbValue(0, device, 8), 22.45, 1e-9);
        EXPECT_EQ(std::tuple(announced, supervised, +status().Version[2]), std::tuple(1, 1, index ? 2 : 0));
        EXPECT_EQ(bench.countEvents(1, 451), 12 * index);
    }

    bench.positions[0].SMBbrd = 0;
    SendSmbScanList(smb, position);
    EXPECT_EQ(lastRequest(*boards[smb], 10)[20], 0);
}

TEST_F(SmartBatteries, MarkAFieldThatKeepsFailingAndAllAfterATimeOut)
{
    poll();
    battery([](auto &battery) { battery.registers.erase(9); });
    for (const char *expected : {"8c0b0201", "8c0b0201", "8c0bffff"}) {
        poll();
        EXPECT_EQ(scanned(), expected);
        EXPECT_EQ(ChannelSmbValue(0, device, 9), 0);
    }
    EXPECT_EQ(std::tuple(+status().FirstBadRegister, +status().FieldStat[1], +status().ErrorCount),
              std::tuple(9, 3, 3));

    battery([](auto &battery) { battery.registers[9] = "ab"; });
    poll();
    EXPECT_EQ(std::tuple(+status().DataSuspect, +status().ErrorCount), std::tuple(1, 0));

    smbSetupOf(smb, position).Pos[0].RawOffset = 511;
    smbSetupOf(smb, position).Pos[1].BoardAddress = 30000;
    poll();
    EXPECT_EQ(std::tuple(+status().FieldStat[0], +status().FieldStat[1]), std::tuple(4, 4));

    wireTo(smb);
    boards[smb]->setFaults({.silent = true});
    base::arrays().boardComms[1 + smb].PingTimeOut = 1;
    poll();
    EXPECT_EQ(std::tuple(scanned(), +status().State), std::tuple("ffffffff", 0));
}

TEST_F(SmartBatteries, HaveNoReadingsWhileTheirBoardWaitsForItsFirmware)
{
    for (int index = 0; index < 3; ++index) {
        wireTo(index);
        ASSERT_TRUE(pollsUntil([&] { return scanned() == "8c0b0201"; })) << index;
        boards[smb]->with([](SmartBatteryBoard &each) { each.reset(); });
        EXPECT_TRUE(pollsUntil([&] { return scanned() == "ffffffff"; })) << index;
    }
}

TEST_F(SmartBatteries, ReadOtherRegistersWithoutTouchingTheRegularScan)
{
    poll();
    const QByteArray stored = contentOf(Bench::sysPath + "\\SMBSetup.cfg");
    battery([](auto &battery) { battery.registers.insert({{20, "ab"}, {21, "cd"}, {22, "efgh"}}); });
    const auto read = [&](int first, int last, int count) {
        UpdateSmbScanList(smb, position, {device, first, last, count});
        EXPECT_EQ(contentOf(Bench::sysPath + "\\SMBSetup.cfg"), stored);
        EXPECT_TRUE(pollsUntil([&] {
            EXPECT_EQ(channelSmbWord(0, device, 8), 0x0B8C);
            return status().ReadState != ReadPending;
        }));
        EXPECT_EQ(scanned(), "8c0b0201");
        return status().ReadState == ReadCaptured ? QByteArray(platform::bytesOf(status().ReadData).data())
                                                  : "failed";
    };
    EXPECT_EQ(read(20, 22, 0), "abcdef");
    EXPECT_EQ(read(0, 64, 0), "failed");
    EXPECT_EQ(read(22, 22, 3), "efg");
    EXPECT_EQ(read(23, 23, 1), "failed");

    battery([](auto &battery) { battery.registers[9] = "\3\4"; });
    EXPECT_TRUE(pollsUntil([&] { return scanned() == "8c0b0403"; }));
}

// A running test depends on it, and a client may ask as often as it likes.
TEST_F(SmartBatteries, ScanTheirListsBetweenTwoReads)
{
    poll();
    battery([](auto &battery) { battery.registers.insert({{20, "ab"}, {21, "cd"}}); });
    const auto read = [&](int number) { UpdateSmbScanList(smb, position, {device, number, number, 2}); };
    const auto isCaptured = [&] { return status().ReadState == ReadCaptured; };
    read(20);
    ASSERT_TRUE(pollsUntil(isCaptured));
    battery([](auto &battery) { battery.registers[9] = "\3\4"; });
    for (const int number : {20, 21, 21})
        read(number);
    ASSERT_TRUE(pollsUntil(isCaptured));
    EXPECT_TRUE(platform::bytesOf(status().ReadData).startsWith("cd"));
    EXPECT_EQ(scanned(), "8c0b0403");
}

TEST_F(SmartBatteries, GetTheirListsWhileTheOtherBoardsArePolled)
{
    battery([](auto &battery) { battery.scanList.clear(); });
    ReloadSmbBoardScanLists(1 + smb);
    EXPECT_TRUE(hasQueuedSmbRequests(smb));
    EXPECT_TRUE(pollsUntil([&] { return scanned() == "8c0b0201"; }));

    base::arrays().smbHeaderSetup[smb].Pos[position].num_of_fields = 2;
    battery([](auto &battery) { battery.registers.insert({{0, "ab"}, {1, "cd"}}); });
    ReloadSmbHeaderSetup(smb, position);
    EXPECT_TRUE(hasQueuedSmbRequests(smb));
    ASSERT_TRUE(pollsUntil([&] { return status().HeaderState == HeaderCaptured; }));
    EXPECT_TRUE(platform::bytesOf(status().HeaderData).startsWith("abcd"));
    ASSERT_TRUE(pollsUntil([&] { return status().HeaderState == NoHeaderScan; }));
    EXPECT_EQ(scanned(), "8c0b0201");
}

// A test may start meanwhile, and a header that lacks a register takes long.
TEST_F(SmartBatteries, KeepTheirReadingsWhileTheirHeaderIsScanned)
{
    poll();
    records::TSMBPosSettings &header = base::arrays().smbHeaderSetup[smb].Pos[position];
    header = smbSetupOf(smb, position);
    header.Pos[0].Register = 20;
    header.Pos[1].Register = 21;
    battery([](auto &battery) { battery.registers[20] = "ab"; });
    ReloadSmbHeaderSetup(smb, position);
    ASSERT_EQ(status().HeaderState, HeaderListSent);
    EXPECT_TRUE(pollsUntil([&] {
        EXPECT_EQ(scanned(), "8c0b0201");
        EXPECT_EQ(channelSmbWord(0, device, 8), 0x0B8C);
        return status().HeaderState == NoHeaderScan;
    }));
    EXPECT_TRUE(platform::bytesOf(status().HeaderData).startsWith("ab\xFF\xFF"));
    EXPECT_EQ(std::pair(+status().HeaderFieldStat[0], +status().HeaderFieldStat[1]), std::pair(1, 3));
}

TEST_F(SmartBatteries, ScanAgainAfterTheyHaveMissedTheEndOfAPause)
{
    ReloadSmbBoardScanLists(1 + smb);
    boards[smb]->setFaults({.silent = true});
    base::arrays().boardComms[1 + smb].PingTimeOut = 1;
    ASSERT_TRUE(pollsUntil([&] { return !hasQueuedSmbRequests(smb); }));
    boards[smb]->setFaults({});
    battery([](auto &battery) { battery.registers[9] = "\3\4"; });
    quint32 &lastReply = base::arrays().smbStatus[smb].TimeOut; // none has come since the program's start
    ASSERT_NE(lastReply, 0);
    lastReply -= 30'001;
    EXPECT_TRUE(pollsUntil([&] { return scanned() == "8c0b0403"; }));
}

// A client has read a register, for which the scanning stood still.
TEST_F(SmartBatteries, ScanOnBehindALostFrame)
{
    for (int index = 0; index < 3; ++index) {
        wireTo(index);
        const auto scans = [&] { return boards[smb]->with([](auto &each) { return each.scans; }); };
        const auto becomes = [&](bool expected) {
            return eventually(
                [&] {
                    sendDueSmbRequests();
                    return scans() == expected;
                },
                5s);
        };
        queueScanRestart(smb, position, smbSetupOf(smb, position));
        ASSERT_TRUE(becomes(false)) << index;
        battery([](auto &each) { each.scanList.clear(); });
        boards[smb]->setFaults({.lostRequests = 2});
        EXPECT_TRUE(becomes(true)) << index;
        battery([&](auto &each) { EXPECT_FALSE(each.scanList.empty()) << index; });
    }
}

TEST_F(SmartBatteries, GetAListAgainThatTheyHaveMissed)
{
    for (int index = 0; index < 3; ++index) {
        wireTo(index);
        battery([](auto &battery) { battery.scanList.clear(); });
        EXPECT_TRUE(pollsUntil([&] { return scanned() == "8c0b0201"; })) << index;

        status().HeaderState = HeaderCaptured; // it was to go back from reading the header
        status().TimeOfLastScanList = 0;
        battery([](auto &battery) {
            battery.scanList.clear();
            battery.registers[9] = "\3\4";
        });
        EXPECT_TRUE(pollsUntil([&] { return scanned() == "8c0b0403"; })) << index;
    }
}

TEST_F(SmartBatteries, TakeNoReadWhileParked)
{
    ClearSmbScanSetup(smb, position);
    const QByteArray list = lastRequest(*boards[smb], 10);
    EXPECT_EQ(std::pair(int(list.size()), +quint8(list[20])), std::pair(50 + 64 * 8, 128));
    UpdateSmbScanList(smb, position, {device, 8, 8, 2});
    EXPECT_EQ(status().ReadState, NoRead);

    ResendSmbScanList(smb, position);
    EXPECT_TRUE(pollsUntil([&] { return scanned() == "8c0b0201"; }));
}

TEST_F(SmartBatteries, AreLedFromTheirBootLoaderBackToScanning)
{
    battery([](auto &battery) {
        battery = {
            .registers = battery.registers, .state = SmartBatteryBoard::InLoader, .hasSoundFirmware = false};
    });
    status().TimeOfLastScanList = platform::tick32() - 30'001;
    ASSERT_TRUE(pollsUntil([&] { return scanned() == "8c0b0201"; }));
    std::vector<int> states;
    for (const Bench::Event &event : bench.events()) {
        if (event.code == 451 && event.board == 3 && event.channel == position)
            states.push_back(event.p1);
    }
    EXPECT_THAT(states, testing::ElementsAre(6, 130, 132, 129, 1, 2));
}

TEST_F(SmartBatteries, OfTheThirdGenerationTakeWrites)
{
    const auto sent = [&](int command) { return lastRequest(*boards[2], command); };
    SendSmbWrite({2, position, device, 5, 5, 2, 1, 9, "abcdef"});
    EXPECT_EQ(sent(8).mid(14, 13), QByteArray::fromHex("2f00 08 02160505020109 616200"));
    SendSmbWrite({2, position, device, 5, 8, 2, 1, 0, "abcdef"});
    SendSmbWrite({2, position, device, 9, 8, 2, 1, 0, "xy"});
    EXPECT_EQ(sent(8).mid(21, 8), QByteArray::fromHex("040100 6162636400"));
    SendSmbDataBlock(2, position, device, QByteArray(100, 'x'));
    EXPECT_EQ(sent(7).mid(14), QByteArray::fromHex("4100 07 02163c00000000") + QByteArray(60, 'x'));
    SendSmbWrite({1, position, device, 5, 5, 2});
    EXPECT_EQ(heard(*boards[1], 8), 0);
}

// A running test goes on to write while the modules' firmware is being sent.
TEST_F(SmartBatteries, GetTheWritesOfTheirSetUpBehindIt)
{
    constexpr int board = 3;
    for (const char *image : {"\\v5_servr.bin", "\\SMB3.hex"})
        putFile(Bench::rootPath + image, simulator::firmwareImage(46000));
    boards[2]->with([](SmartBatteryBoard &each) { each.reset(); });
    DownloadFirmwareFiles(board);
    ASSERT_TRUE(eventually([&] {
        goOnWithSetUp();
        return !boards[2]->with([](SmartBatteryBoard &each) { return each.loader.isActive(); });
    }));
    SendSmbWrite({2, position, device, 5, 5, 2, 1, 9, "ab"});
    ASSERT_TRUE(isBeingSetUp(board));
    finishSetUp(board);
    EXPECT_TRUE(pollsUntil([&] { return heard(*boards[2], 8) == 1; }));
}

TEST_F(SmartBatteries, HaveTheirFieldsReadByTheirValueType)
{
    struct Case {
        const char *raw;
        quint16 type;
        double value;
    };
    for (const Case &c : {Case{"ffff7f", 3, 8388607},
                          {"000080", 3, -8388608},
                          {"ffffffffff", 3, 1099511627775.0},
                          {"0102", 2, 513},
                          {"010203", 5, 66051},
                          {"0100000000000000ffff", 0, 1},
                          {"9cff", 6, -10},
                          {"9cff", 8, -0.1},
                          {"9cff", 10, 654.36},
                          {"0102", 4, 0},
                          {"0102", 13, 0}}) {
        const QByteArray raw = QByteArray::fromHex(c.raw);
        std::ranges::copy(raw, smbRawDataOf(smb, position).begin() + 2);
        smbSetupOf(smb, position).Pos[1].ByteCount = quint8(raw.size());
        smbSetupOf(smb, position).Pos[1].ValueType = c.type;
        EXPECT_DOUBLE_EQ(SmbFieldValue(smb, position, 1), c.value) << c.raw << ' ' << c.type;
    }
}

} // namespace
