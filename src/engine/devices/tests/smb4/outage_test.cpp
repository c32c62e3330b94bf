#include "engine/base/neighbours/devices.h"
#include "engine/base/stores/configstores.h"
#include "engine/devices/smb4/firmware/loader.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/watchdogs/powerfail/powerfail.h"
#include "engine/watchdogs/powerfail/suspension.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/vocabulary.h"
#include "testing/bench/smb4tester.h"
#include "testing/windows/windows.h"

using namespace test;
using namespace engine::watchdogs;
using namespace std::chrono_literals;
using enum records::ChannelState;
using simulator::Smb4Server, simulator::SmartBatteryBoard;

namespace {

struct BatteryTest : Smb4Tester {
    explicit BatteryTest(int serverCount = 1) : Smb4Tester(serverCount)
    {
        settings.LostSMBOption = records::LostSmbStopsTest;
        settings.AutoRestartAfterBrdReset = records::wordTrue;
        settings.Power_Fail_Restart_Time = 60;
        putFile(rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000, {}, 20'000));
        switchOn();
        boards[0].PowerFailFlag |= 1;
        scan(0);
        start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {0});
        EXPECT_TRUE(reaches(0, Active));
        // The audit itself looks only every ten seconds.
        onPolled = lookAtBatteries;
    }

    static void lookAtBatteries() { engine::neighbours::devices().CheckSmbCommunication(); }

    // It waits in its boot loader until it has started its modules.
    void resetServer(int number, int slowAnswers = 2)
    {
        const QByteArray tag = QByteArray::fromHex("0060215A 0100 0200 0000000000000000"); // of version 1.2
        servers[number]->with([&](Smb4Server &server) {
            server.powerCycle();
            server.bootLoader.isRunning = true;
            server.bootLoader.slowAnswers = slowAnswers;
            QByteArray &flash = server.bootLoader.flash;
            flash.replace(flash.size() - tag.size(), tag.size(), tag);
        });
    }

    void setSupplyFails(bool fails)
    {
        simulatedBoards[0]->with([=](simulator::Board &board) { board.supplyFails = fails; });
    }

    bool isDriven()
    {
        return simulatedBoards[0]->with([](simulator::Board &board) { return board.channel(0).isRunning(); });
    }

    void restartProgram()
    {
        restart();
        onPolled = lookAtBatteries;
        VBInitComplete();
    }
};

struct Failure {
    const char *name;
    bool ofMains, ofBoard, ofProgram, isServerBack;
    records::ChannelState after;
};

struct BatteryOutage : testing::TestWithParam<Failure>, BatteryTest {
};

// A test that runs is stopped when its battery isn't read. One that stands, and is to go on by itself, waits
// until it is.
TEST_P(BatteryOutage, StopsNoTestThatCanWaitForItsBattery)
{
    const Failure &failure = GetParam();
    if (failure.ofMains) {
        setSupplyFails(true);
        ASSERT_TRUE(reaches(0, PowerFail));
    }
    resetServer(0, failure.ofMains ? 300 : 2);
    servers[0]->setFaults({.silent = !failure.isServerBack});
    if (failure.ofBoard)
        simulatedBoards[0]->with([](simulator::Board &board) { board.reset(); });
    if (failure.ofProgram)
        restartProgram();
    ASSERT_TRUE(eventually([] { return !word(0, voltage); }));
    if (failure.ofMains) {
        processEventsFor(3s); // in truth they are trusted only after ten
        // So long an absent server is waited for. The start of its modules doesn't count.
        settings.Power_Fail_Restart_Time = failure.isServerBack ? 20 : 1;
        setSupplyFails(false);
        ASSERT_TRUE(eventually([] { return !hasPowerFailed(); }));
        for (int second = 0; second < 100 && PFState() != PowerState::Idle; ++second)
            powerFailTick();
    }
    if (failure.after == Active) {
        ASSERT_TRUE(eventually([this] { return isDriven(); }, 60s));
        EXPECT_TRUE(word(0, voltage)) << "its battery isn't read yet";
    } else if (failure.after == PowerFail) {
        EXPECT_TRUE(isTold("these channels were not resumed"));
    }
    EXPECT_TRUE(reaches(0, failure.after));
    EXPECT_EQ(countEvents(1, 545) > 0, failure.after == Problem);
}

INSTANTIATE_TEST_SUITE_P(
    Failures, BatteryOutage,
    testing::Values(
        Failure{.name = "OfTheMains", .ofMains = true, .isServerBack = true, .after = Active},
        Failure{.name = "OfTheMainsThatKillsTheServer", .ofMains = true, .after = PowerFail},
        Failure{.name = "OfTheBoards", .ofBoard = true, .isServerBack = true, .after = Active},
        Failure{.name = "OfAll", .ofBoard = true, .ofProgram = true, .isServerBack = true, .after = Active},
        Failure{.name = "OfTheServer", .isServerBack = true, .after = Problem},
        Failure{.name = "OfServerAndProgram", .ofProgram = true, .isServerBack = true, .after = Problem}),
    [](const auto &failure) { return failure.param.name; });

TEST(BatteryWatch, DoesNotWaitForAnotherServer)
{
    BatteryTest tester(2);
    tester.resetServer(0);
    tester.resetServer(1, 1'000'000);
    tester.servers[1]->setFaults({.silent = true}); // or it may be the first to be started
    tester.simulatedBoards[0]->with([](simulator::Board &board) { board.reset(); });
    onceOpen("CheckFWForm", [&](QWidget &window) {
        EXPECT_TRUE(eventually([] { return engine::devices::smb4::BoardDownloading() == 0; }, 60s));
        tester.servers[1]->setFaults({});
        EXPECT_TRUE(eventually([&] { return tester.isDriven(); }, 60s));
        tester.withBattery(0, [](Smb4Server::Position &pack) { pack.isConnected = false; });
        EXPECT_TRUE(tester.reaches(0, Problem));
        EXPECT_EQ(engine::devices::smb4::BoardDownloading(), 1);
        window.close();
    });
    tester.restartProgram();
}

TEST(BatteryWatch, WaitsForNoBatteryThatSleepsUntilItIsCharged)
{
    BatteryTest tester;
    tester.onPolled = [&] {
        const bool isCharged = tester.isDriven();
        tester.withBattery(0, [=](Smb4Server::Position &pack) { pack.isConnected = isCharged; });
    };
    tester.simulatedBoards[0]->with([](simulator::Board &board) { board.reset(); });
    ASSERT_TRUE(tester.reaches(0, Problem));
    EXPECT_TRUE(tester.reaches(0, Active));
    EXPECT_TRUE(eventually([] { return BatteryTest::word(0, BatteryTest::voltage).has_value(); }));
}

TEST(BatteryWatch, WaitsForTheModulesOfOlderBoardsToo)
{
    Tester tester(engine::linkedApi());
    tester.settings.SMB2_Boards = 1;
    tester.settings.LostSMBOption = records::LostSmbStopsTest;
    tester.settings.AutoRestartAfterBrdReset = records::wordTrue;
    for (const char *image : {"\\v5_cntl8_nice32.bin", "\\v5_servr.bin"})
        putFile(tester.rootPath + image, simulator::firmwareImage(46000, {}, 20'000));
    tester.addBoard();
    simulator::SimulatedSmartBatteryBoard &batteries = tester.addSmartBatteryBoard();
    tester.switchOn();
    tester.positions[0].SMBbrd = 1;
    records::TSMBPosSettings &list = engine::link::smbSetupOf(0, 0);
    list.num_of_fields = 1;
    list.Pos[0] = {.Register = 8, .ByteCount = 2, .DataType = 2, .Device = 0x16, .InvalidMarker = -1};
    must(engine::base::StoreSMBSetup(false));
    batteries.with([](SmartBatteryBoard &board) { board.positions[0].registers[8] = "ab"; });
    ASSERT_TRUE(
        eventually([] { return engine::link::smbStatusOf(0, 0).State == SmartBatteryBoard::Reading; }));
    tester.start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {0});
    ASSERT_TRUE(tester.reaches(0, Active));

    ASSERT_TRUE(eventually([] { return engine::link::smbStatusOf(0, 0).TimeOfLastData != 0; }));
    std::this_thread::sleep_for(6s); // as a user library can hold the tester up
    BatteryTest::lookAtBatteries();
    EXPECT_EQ(tester.countEvents(1, 545), 0);

    tester.onPolled = BatteryTest::lookAtBatteries;
    tester.simulatedBoards[0]->with([](simulator::Board &board) { board.reset(); });
    ASSERT_TRUE(eventually([&] { return tester.downloadBoard == 0; }));
    batteries.with([](SmartBatteryBoard &board) {
        board.reset();
        board.positions[0].state = SmartBatteryBoard::InLoader;
    });
    EXPECT_TRUE(tester.reaches(0, Problem) && tester.reaches(0, Active));
    processEventsFor(1s);
    EXPECT_EQ(tester.positions[0].Stat, Active);
}

} // namespace
