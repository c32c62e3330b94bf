#include "engine/library/linkedengine.h"
#include "engine/link/commands/standstill.h"
#include "engine/watchdogs/audit/audit.h"
#include "engine/watchdogs/firmware/paceddownload.h"
#include "engine/watchdogs/powerfail/powerfail.h"
#include "engine/watchdogs/powerfail/suspension.h"
#include "platform/time/datetime.h"
#include "records/channel.h"
#include "testing/bench/tester.h"
#include "testing/stillfile.h"
#include "testing/windows/windows.h"

using namespace test;
using namespace engine::watchdogs;
using enum records::ChannelState;
using simulator::Board;

namespace {

enum Event { Failed = 65, Restored = 66, AllResumed = 74, AllSuspended = 75, SystemShutDown = 76 };

// Two tests run on a board that senses the supply. The seconds of a failure pass as fast as they are ticked.
struct PowerFailure : testing::TestWithParam<Bench::Transport> {
    void begin(int delay, int restartTime, Bench::Transport transport = Bench::Transport::Udp)
    {
        for (const char *name : {"\\v5_cntl8.bin", "\\V5_cntl8_NICE32.BIN"})
            putFile(Bench::rootPath + name, simulator::firmwareImage(platform::now(), {}, 12'000));
        tester.settings.Power_Fail_Shutdown_Delay = qint16(delay);
        tester.settings.Power_Fail_Restart_Time = qint16(restartTime);
        board = &tester.addBoard(transport);
        tester.switchOn();
        tester.boards[0].PowerFailFlag |= 1;
        tester.start({charge("1").end("Voltage ", ">= ", "4.1").report("StepTime", "0:0:0.2"), endStep()},
                     {0, 5});
        ASSERT_TRUE(tester.reaches(0, Active) && tester.reaches(5, Active));
    }

    void supply(bool fails)
    {
        board->with([&](Board &each) { each.supplyFails = fails; });
        ASSERT_TRUE(eventually(
            [&] { return hasPowerFailed() == fails && (!fails || PFState() != PowerState::Idle); }));
    }

    void tickUntil(PowerState wanted)
    {
        for (int second = 0; second < 100 && PFState() != wanted; ++second)
            powerFailTick();
        ASSERT_EQ(PFState(), wanted);
    }

    bool runs(int position)
    {
        return board->with([&](Board &each) { return each.channel(position).isRunning(); });
    }

    void finishWithoutGaps()
    {
        for (const int channel : {0, 5}) {
            ASSERT_TRUE(tester.reaches(channel, Active));
            board->with([&](Board &each) { each.channel(tester.extParams[channel].BrdPos).cell.charge = 2; });
            ASSERT_TRUE(tester.reaches(channel, Completed));
            expectNoGaps(Tester::pointsOf(channel));
        }
    }

    Tester tester{engine::linkedApi()};
    simulator::SimulatedBoard *board = nullptr;
};

TEST_F(PowerFailure, AFlickerOnlyShowsTheWindowEvenWithoutARestartTime)
{
    // The board's first position is empty.
    tester.settings.Max_Channels = 7;
    tester.extParams[0].BrdPos = 7;
    tester.channelMap[0] = records::noChannel;
    tester.channelMap[7] = 0;
    begin(30, 0);
    supply(true);
    powerFailTick();
    ASSERT_TRUE(eventually([] { return openWindow("PowerFailForm"); }));
    lookAt(*openWindow("PowerFailForm"));
    EXPECT_EQ(tester.windowRequest, 3);

    supply(false);
    tickUntil(PowerState::Idle);
    EXPECT_FALSE(openWindow("PowerFailForm"));
    EXPECT_EQ(tester.windowRequest, 0);
    finishWithoutGaps();
    EXPECT_EQ(std::tuple(tester.countEvents(0, Restored), tester.countEvents(0, SystemShutDown),
                         tester.countEvents(0, AllResumed)),
              std::tuple(1, 0, 0));
}

// Which may have lost its power, too.
TEST_F(PowerFailure, StopsAllCellsWhileTheDiskStandsStill)
{
    begin(3, 60);
    ASSERT_TRUE(eventually([&] { return runs(0) && runs(5); }));
    supply(true);
    const StillFile log(Bench::sysPath + "\\SysEvent.log", [&] { return !runs(0) && !runs(5); });
    tickUntil(PowerState::Suspended);
    EXPECT_TRUE(log.hasHeld());
}

TEST_P(PowerFailure, AnOutageThatCostsTheFirmwareEndsWithEveryTestResumed)
{
    begin(0, 60, GetParam());
    tester.setState(2, PowerFail);         // left by an earlier shutdown
    tester.setState(3, RemoteMaintenance); // a partner program drives it
    tester.engine->ChMaint_GO(3, 4, -1, 0, 13107);
    ASSERT_TRUE(eventually([&] { return runs(3); }));
    supply(true);
    EXPECT_EQ(std::tuple(tester.stateOf(5), runs(0), runs(5)), std::tuple(PowerFail, false, false));
    ASSERT_TRUE(eventually([&] { return !runs(3); }));
    ASSERT_TRUE(
        eventually([&] { return tester.status[0].RF2 == Stopped && tester.status[5].RF2 == Stopped; }));

    board->with([](Board &each) { each.reset(); });
    supply(false);
    tickUntil(PowerState::Idle);
    ASSERT_TRUE(eventually([&] { return tester.countEvents(0, AllResumed) == 1; }));
    EXPECT_TRUE(runs(0) && runs(5) && !runs(3));
    EXPECT_FALSE(board->with([](Board &each) { return each.loader.image().isEmpty(); }));
    EXPECT_EQ(tester.stateOf(2), PowerFail);
    EXPECT_EQ(tester.countEvents(0, AllSuspended), 1);
    finishWithoutGaps();
}

TEST_F(PowerFailure, ATestThatIsSuspendedDuringTheOutageStaysSo)
{
    begin(0, 60);
    supply(true);
    tester.engine->ChStopDLL(5, records::wordTrue, 0);
    supply(false);
    tickUntil(PowerState::Idle);
    ASSERT_TRUE(tester.reaches(0, Active) && tester.reaches(5, Suspended));
    EXPECT_TRUE(runs(0) && !runs(5));
}

TEST_F(PowerFailure, AnAlarmDuringTheOutageHoldsItsTests)
{
    constexpr int allIsWell = 3 << 24;
    begin(0, 60);
    board->with([](Board &each) { each.hasAlarmInputs = true; });
    ASSERT_TRUE(eventually([&] { return (tester.status[0].cycle & allIsWell) == allIsWell; }));
    tester.settings.Interlock_Smoke_detect = records::wordTrue;
    supply(true);
    board->with([](Board &each) { each.interlockOpen = true; });
    ASSERT_TRUE(eventually([&] { return engine::link::mustStand(0) && engine::link::mustStand(5); }));
    board->with([](Board &each) { each.interlockOpen = false; });
    supply(false);
    tickUntil(PowerState::Idle);
    ASSERT_TRUE(tester.reaches(0, Suspended) && tester.reaches(5, Suspended));
    EXPECT_FALSE(runs(0) || runs(5));
}

INSTANTIATE_TEST_SUITE_P(, PowerFailure, testing::Values(Bench::Transport::Udp, Bench::Transport::Ethernet));

TEST_F(PowerFailure, BeyondTheLimitNothingIsResumedAndALateStarterIsSuspendedToo)
{
    begin(1, 3);
    tester.setState(5, Blocked); // stands for any state that the first sweep passes over
    supply(true);
    tickUntil(PowerState::ShutDown);
    tester.setState(5, Active);
    powerFailTick();
    EXPECT_FALSE(runs(0) || runs(5));

    ASSERT_TRUE(eventually([] { return openWindow("PowerFailForm"); }));
    tester.engineRequests = records::ShutDownAfterTooManyEvents;
    click(*openWindow("PowerFailForm"), "ExitBtn");
    EXPECT_EQ(tester.engineRequests, records::ShutDownAfterTooManyEvents | records::ShutDown);

    supply(false);
    tickUntil(PowerState::Idle);
    powerResumeTick();
    EXPECT_EQ(std::tuple(tester.stateOf(0), tester.stateOf(5)), std::tuple(PowerFail, PowerFail));
    EXPECT_EQ(std::tuple(tester.countEvents(0, AllSuspended), tester.countEvents(0, AllResumed),
                         tester.countEvents(0, SystemShutDown)),
              std::tuple(1, 0, 1));
    EXPECT_TRUE(eventually([&] {
        return tester.user.seen().contains(
            "The power was away too long. The interrupted tests wait until they are resumed.");
    }));
}

TEST_F(PowerFailure, ATestThatCannotBeReloadedStaysSuspended)
{
    begin(0, 60);
    supply(true);
    supply(false);
    tickUntil(PowerState::Idle);
    board->setFaults({.corruptedBlocks = 1000});
    ASSERT_TRUE(eventually([&] { return tester.countEvents(1, 149) == 6; }));
    processEventsFor(std::chrono::milliseconds(300));
    EXPECT_EQ(std::tuple(tester.stateOf(5), runs(0), runs(5)), std::tuple(PowerFail, false, false));
    EXPECT_EQ(tester.countEvents(0, AllResumed), 0);
    EXPECT_TRUE(eventually([&] { return tester.user.seen().join(u' ').contains("not resumed: 1, 6."); }));
}

// They may have each other's cells.
struct UnknownPlaces : PowerFailure {
    UnknownPlaces()
    {
        for (records::TVBExtParam &place :
             tester.extParams) // as the front end leaves them without their file
            place.Idt = {};
    }

    void expectToWait(records::ChannelState state)
    {
        processEventsFor(std::chrono::milliseconds(1500));
        EXPECT_EQ(std::tuple(tester.stateOf(0), tester.stateOf(5)), std::tuple(state, state));
        EXPECT_FALSE(runs(0) || runs(5));
        tester.engine->ResumePosDLL(5, 0);
        EXPECT_TRUE(tester.reaches(5, Active));
        EXPECT_FALSE(runs(0));
    }
};

TEST_F(UnknownPlaces, LetEachTestWaitForItsResumeBehindAnOutage)
{
    begin(0, 60);
    supply(true);
    supply(false);
    tickUntil(PowerState::Idle);
    EXPECT_TRUE(eventually(
        [&] { return tester.user.seen().join(u' ').contains("not resumed: 1, 6. Ext.CFG could not"); }));
    expectToWait(PowerFail);
}

TEST_P(UnknownPlaces, LetEachTestWaitForItsResumeBehindAReset)
{
    tester.settings.AutoRestartAfterBrdReset = records::wordTrue;
    tester.settings.AutoResumeAfterBoardReset = 1; // over Ethernet
    begin(0, 60, GetParam());
    board->with([](Board &each) { each.reset(); });
    ASSERT_TRUE(tester.reaches(0, Problem) && tester.reaches(5, Problem));
    ASSERT_TRUE(eventually([&] { return tester.downloadBoard == -1; }));
    expectToWait(Problem);
}

INSTANTIATE_TEST_SUITE_P(, UnknownPlaces, testing::Values(Bench::Transport::Udp, Bench::Transport::Ethernet));

TEST_F(PowerFailure, AResetAloneIsFollowedByAPacedDownloadAndTheResume)
{
    tester.settings.AutoResumeAfterBoardReset = 1;
    begin(0, 60, Bench::Transport::Ethernet);
    board->with([](Board &each) { each.reset(); });
    // In the middle of a poll, as a laboratory's own library may let it run. A load there would let no board
    // be polled.
    static int resumes;
    static Tester *present;
    resumes = 0, present = &tester;
    tester.engine->SetInsertQuickViewDataCallBack([](qint32) {
        const int before = present->countEvents(1, 490);
        downloadResumeTick();
        resumes += present->countEvents(1, 490) - before;
    });
    ASSERT_TRUE(eventually([&] { return tester.countEvents(1, 490) == 2; }));
    EXPECT_EQ(resumes, 0);
    EXPECT_TRUE(runs(0) && runs(5));
    EXPECT_EQ(tester.downloadBoard, -1);
}

// Each would suspend the ones before it.
TEST_F(PowerFailure, TestsThatFollowEachOtherBehindAResetAreNoProblemForEachOther)
{
    tester.settings.AutoResumeAfterBoardReset = 1;
    tester.settings.ProblemSuspendsAll = records::wordTrue;
    begin(0, 60, Bench::Transport::Ethernet);
    tester.onPolled = auditTick;
    board->with([](Board &each) { each.reset(); });
    ASSERT_TRUE(eventually([&] { return tester.countEvents(1, 490) == 2; }));
    EXPECT_TRUE(tester.reaches(0, Active) && tester.reaches(5, Active));
}

// It is resumed as the last one, a second after the other.
TEST_F(PowerFailure, ATestThatWaitsForItsResumeBehindAResetCanBeStopped)
{
    tester.settings.AutoResumeAfterBoardReset = 1;
    begin(0, 60, Bench::Transport::Ethernet);
    board->with([](Board &each) { each.reset(); });
    ASSERT_TRUE(
        eventually([&] { return tester.stateOf(5) == Problem && engine::link::goesOnUnlessStopped(5); }));
    tester.engine->ChStopDLL(5, records::wordTrue, 0);
    EXPECT_FALSE(engine::link::goesOnUnlessStopped(5));
    ASSERT_TRUE(tester.reaches(0, Active));
    processEventsFor(std::chrono::milliseconds(1500));
    EXPECT_FALSE(runs(5));
}

} // namespace
