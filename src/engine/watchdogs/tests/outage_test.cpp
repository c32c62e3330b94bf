#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/start.h"
#include "engine/library/linkedengine.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/waiting.h"
#include "engine/start/channel/resume.h"
#include "engine/watchdogs/audit/audit.h"
#include "engine/watchdogs/powerfail/powerfail.h"
#include "engine/watchdogs/powerfail/suspension.h"
#include "records/channel.h"
#include "records/vocabulary.h"
#include "testing/bench/tester.h"
#include "testing/bench/waveform.h"

#include <QScopedValueRollback>

using namespace test;
using namespace engine::watchdogs;
using namespace std::chrono_literals;
using enum records::ChannelState;
using simulator::Board;

namespace {

// The mains fail, and the boards come back one after the other. The seconds in which the tester learns to
// trust the mains again pass as fast as they are ticked.
struct Outage : testing::Test, Tester {
    static constexpr int near = 1, far = 9, last = 15; // on the first and the second board

    explicit Outage(int systemType = 0)
        : Tester(engine::linkedApi(), {.systemType = systemType, .channels = 16, .auxBoards = 1})
    {}

    void switchOnWith(int sensingBoard, int restartTime)
    {
        settings.Power_Fail_Restart_Time = qint16(restartTime);
        addBoard(), addBoard();
        aux = &addAuxBoard();
        switchOn();
        boards[sensingBoard].PowerFailFlag |= 1;
    }

    void begin(int sensingBoard, int restartTime, const std::vector<int> &channels)
    {
        switchOnWith(sensingBoard, restartTime);
        start({charge("1").end("StepTime", " = ", "9:0:0").report("StepTime", "0:0:0.2"), endStep()},
              channels);
        for (const int channel : channels)
            ASSERT_TRUE(reaches(channel, Active));
    }

    // The loader takes a second for each 20 kB.
    static void putFirmware(int seconds)
    {
        for (const char *name : {"\\v5_cntl8_nice32.bin", "\\v5_R950m.bin", "\\v5_ai.bin"})
            putFile(rootPath + name, simulator::firmwareImage(46000, {}, 2000 + 20'000 * seconds));
    }

    void setSupplyFails(int board, bool fails)
    {
        simulatedBoards[board]->with([=](Board &each) { each.supplyFails = fails; });
    }

    void reset(int board)
    {
        simulatedBoards[board]->with([](Board &each) { each.reset(); });
    }

    // Which gets its firmware behind the first board.
    void resetWithAuxBoard()
    {
        reset(0);
        ASSERT_TRUE(eventually([this] { return downloadBoard == 0; }));
        aux->with([](simulator::AuxBoard &each) {
            each.groupOutputs = {};
            each.reset();
        });
    }

    // The news comes between the restarts of two tests.
    void failWhileBoardRestartsTests(int restartTime)
    {
        settings.AutoRestartAfterBrdReset = records::wordTrue;
        begin(0, restartTime, {near, far, last});
        simulatedBoards[1]->setFaults({.silent = true});
        ASSERT_TRUE(reaches(last, NoController));
        reset(1);
        simulatedBoards[1]->setFaults({});
        static Outage *outage;
        outage = this;
        const QScopedValueRollback restarting(
            engine::neighbours::start().restartAfterReset, +[](int channel) {
                if (channel == last) {
                    outage->setSupplyFails(0, true);
                    EXPECT_TRUE(eventually([] {
                        engine::link::pollDueBoards();
                        return PFState() != PowerState::Idle;
                    }));
                }
                engine::start::restartAfterReset(channel);
            });
        ASSERT_TRUE(reaches(near, PowerFail));
    }

    void trustMains()
    {
        ASSERT_TRUE(eventually([] { return !hasPowerFailed(); }));
        for (int second = 0; second < 100 && PFState() != PowerState::Idle; ++second)
            powerFailTick();
    }

    simulator::SimulatedAuxBoard *aux = nullptr;
};

// Its network switch had no power: the stop got lost, and the board answers while others are being resumed.
TEST_F(Outage, ATestThatWentOnIsNotSetBack)
{
    begin(0, 60, {near, far});
    static simulator::SimulatedBoard *rack;
    rack = simulatedBoards[1].get();
    engine->SetUpdateMsGrdCallBack([](qint32) { rack->setFaults({.silent = true}); });
    setSupplyFails(0, true);
    ASSERT_TRUE(reaches(far, PowerFail));
    engine->SetUpdateMsGrdCallBack([](qint32) {});
    processEventsFor(2s);
    setSupplyFails(0, false);
    trustMains();
    ASSERT_TRUE(reaches(near, Active));
    onPolled = [this] {
        if (boards[1].PowerFailFlag & 2) // it has answered
            powerResumeTick();
    };
    rack->setFaults({});
    ASSERT_TRUE(reaches(far, Active));
    onPolled = nullptr;
    engine->ChForceStepDLL(far);
    ASSERT_TRUE(reaches(far, Completed));
    expectNoGaps(pointsOf(far));
}

// By its board for safety, or by the operator while a library's function lets events run.
TEST_F(Outage, ATestThatIsStoppedInTheMomentOfTheFailureStaysSo)
{
    constexpr int byOperator = far + 1;
    begin(0, 60, {near, far, byOperator});
    engine::link::stopForSafety(far, engine::link::AuxBoardLost); // long ago
    ASSERT_TRUE(reaches(far, Problem));
    engine->ResumePosDLL(far, 0);
    ASSERT_TRUE(reaches(far, Active));
    static Tester *tester;
    tester = this;
    engine->SetInsertQuickViewDataCallBack([](qint32 channel) {
        constexpr quint8 supplyFailsBit = 0x20;
        if (channel == 0 && (tester->status[channel].RF1 & supplyFailsBit)) // the stops follow
            tester->simulatedBoards[1]->with(
                [](Board &each) { each.channel(1).stop(simulator::Problem, simulator::SafetyStop); });
    });
    engine->SetUpdateMsGrdCallBack([](qint32 channel) {
        if (channel == byOperator)
            tester->engine->ChStopDLL(channel, records::wordTrue, 0);
    });
    setSupplyFails(0, true);
    ASSERT_TRUE(reaches(byOperator, PowerFail) && reaches(far, PowerFail));
    engine->SetUpdateMsGrdCallBack([](qint32) {});
    engine->SetInsertQuickViewDataCallBack([](qint32) {});
    setSupplyFails(0, false);
    trustMains();
    EXPECT_TRUE(reaches(near, Active) && reaches(far, Problem) && reaches(byOperator, Suspended));
    ASSERT_TRUE(eventually([this] { return countEvents(0, 74) == 1; })); // all that go on do
    EXPECT_FALSE(simulatedBoards[1]->with([](Board &each) { return each.channel(1).isRunning(); }));
}

// As with the tenth of many boards: each gets its firmware in turn.
TEST_F(Outage, ATestGoesOnWhoseBoardIsStillBeingSetUp)
{
    putFirmware(3);
    begin(0, 2, {near, far});
    setSupplyFails(0, true);
    ASSERT_TRUE(reaches(near, PowerFail) && reaches(far, PowerFail));
    setSupplyFails(0, false);
    reset(1);
    trustMains();
    EXPECT_TRUE(reaches(far, Active));
}

// The board that senses the mains gets its firmware behind another one, and tells of the failure until then.
TEST_F(Outage, OneOfAMomentIsNotBeyondTheLimit)
{
    putFirmware(3);
    begin(1, 2, {far});
    setSupplyFails(1, true);
    ASSERT_TRUE(reaches(far, PowerFail));
    reset(0), reset(1);
    setSupplyFails(1, false);
    trustMains();
    EXPECT_TRUE(reaches(far, Active));
}

// One waits for the slower cells of its chamber, and the board of the other was already out of reach.
TEST_F(Outage, TestsThatWereNotSuspendedAreBackBehindIt)
{
    constexpr int waiting = 0;
    putFirmware(1);
    begin(0, 60, {near, far});
    start({Step("EnvChmbr").end("DegreesC", " = ", "25", "002"), endStep()}, {waiting});
    simulatedBoards[1]->setFaults({.silent = true});
    ASSERT_TRUE(reaches(waiting, Waiting) && reaches(far, NoController));
    setSupplyFails(0, true);
    ASSERT_TRUE(reaches(near, PowerFail));
    reset(1);
    simulatedBoards[1]->setFaults({});
    ASSERT_TRUE(reaches(far, Problem));
    EXPECT_TRUE(engine::link::goesOnUnlessStopped(far)) << "an alarm would let it start";
    setSupplyFails(0, false);
    reset(0);
    trustMains();
    EXPECT_TRUE(reaches(near, Active) && reaches(waiting, Waiting) && reaches(far, Active));
}

// It was never out of reach, and has yet to tell that it was reset.
TEST_F(Outage, ATestThatWaitsIsBackBehindItWhoseBoardIsStillBeingSetUp)
{
    constexpr int waiting = 8;
    putFirmware(3);
    begin(0, 60, {near, far});
    start({Step("EnvChmbr").end("DegreesC", " = ", "25", "002"), endStep()}, {waiting});
    ASSERT_TRUE(reaches(waiting, Waiting));
    setSupplyFails(0, true);
    ASSERT_TRUE(reaches(near, PowerFail) && reaches(far, PowerFail));
    reset(1);
    ASSERT_TRUE(eventually([this] { return downloadBoard == 1; }));
    setSupplyFails(0, false);
    trustMains();
    ASSERT_TRUE(reaches(near, Active) && reaches(far, Active));
    ASSERT_TRUE(eventually([this] { return downloadBoard == -1; }));
    EXPECT_TRUE(reaches(waiting, Waiting));
}

// The board of its thermocouple is back behind the others.
TEST_F(Outage, ATestWithASensorGoesOnWithIt)
{
    chParms[near].chg.TempMaxChanTemp = 1;
    begin(0, 60, {near});
    setSupplyFails(0, true);
    ASSERT_TRUE(reaches(near, PowerFail));
    aux->setFaults({.silent = true});
    ASSERT_TRUE(eventually([this] { return countEvents(1, 31) == 1; }));
    setSupplyFails(0, false);
    trustMains();
    processEventsFor(1s);
    EXPECT_EQ(stateOf(near), PowerFail);
    aux->setFaults({});
    ASSERT_TRUE(reaches(near, Active));
    EXPECT_EQ(countEvents(1, 541), 0);
}

// It has no reserve, and dies while the others wait, or before anybody knows of the failure.
TEST_F(Outage, ATestWhoseSensorsBoardDiesFirstGoesOnBehindIt)
{
    chParms[near].chg.TempMaxChanTemp = 1;
    settings.Power_Fail_Shutdown_Delay = 4;
    begin(0, 60, {near, far});
    for (const bool isUnnoticed : {false, true}) {
        if (!isUnnoticed) {
            setSupplyFails(0, true);
            ASSERT_TRUE(eventually([] { return PFState() == PowerState::Delaying; }));
        }
        aux->setFaults({.silent = true});
        ASSERT_TRUE(reaches(near, isUnnoticed ? Problem : PowerFail))
            << isUnnoticed << ": state " << int(stateOf(near));
        setSupplyFails(0, true);
        ASSERT_TRUE(reaches(far, PowerFail));
        EXPECT_EQ(stateOf(near), PowerFail);
        EXPECT_EQ(countEvents(1, 541), isUnnoticed);
        setSupplyFails(0, false);
        aux->setFaults({});
        trustMains();
        ASSERT_TRUE(reaches(far, Active) && reaches(near, Active)) << isUnnoticed;
    }
}

// Nobody but its partner program may drive it again.
TEST_F(Outage, ACellOfAPartnerProgramThatLostItsSensorIsNotResumed)
{
    chParms[near].chg.TempMaxChanTemp = 1;
    begin(0, 60, {far});
    const auto isDriven = [this] {
        return simulatedBoards[0]->with([](Board &each) { return each.channel(near).isRunning(); });
    };
    setState(near, RemoteMaintenance);
    engine->ChMaint_GO(near, 4, -1, 0, 13107);
    ASSERT_TRUE(eventually(isDriven));
    aux->setFaults({.silent = true});
    ASSERT_TRUE(eventually([this] { return countEvents(1, 541) == 1; }));
    setSupplyFails(0, true);
    ASSERT_TRUE(reaches(far, PowerFail));
    setSupplyFails(0, false);
    aux->setFaults({});
    trustMains();
    ASSERT_TRUE(eventually([this] { return countEvents(0, 74) == 1; }));
    EXPECT_EQ(stateOf(near), RemoteMaintenance);
    EXPECT_FALSE(isDriven());
}

// The power is back before anything had to be suspended.
TEST_F(Outage, AShortOneIsOverAlsoForTheTestThatLostItsSensor)
{
    chParms[near].chg.TempMaxChanTemp = 1;
    settings.Power_Fail_Shutdown_Delay = 60;
    begin(0, 60, {near, far});
    setSupplyFails(0, true);
    ASSERT_TRUE(eventually([] { return PFState() == PowerState::Delaying; }));
    aux->setFaults({.silent = true});
    ASSERT_TRUE(reaches(near, PowerFail));
    EXPECT_EQ(stateOf(far), Active);
    setSupplyFails(0, false);
    aux->setFaults({});
    trustMains();
    EXPECT_TRUE(reaches(near, Active));
}

// They hang on the mains, and the program's machine doesn't.
TEST_F(Outage, AShortOneIsOverAlsoForTheTestsWhoseBoardsWereReset)
{
    constexpr int stopped = near + 1;
    putFirmware(1);
    settings.Power_Fail_Shutdown_Delay = 60;
    begin(0, 60, {near, stopped, far});
    setSupplyFails(0, true);
    ASSERT_TRUE(eventually([] { return PFState() == PowerState::Delaying; }));
    reset(0), reset(1);
    ASSERT_TRUE(reaches(near, Problem) && reaches(stopped, Problem) && reaches(far, Problem));
    engine->ChStopDLL(stopped, records::wordTrue, 0);
    setSupplyFails(0, false);
    trustMains();
    EXPECT_TRUE(reaches(near, Active) && reaches(far, Active));
    EXPECT_NE(stateOf(stopped), Active);
}

// Somebody wants to look first at what was reset, also at a test that stood before that for its sensor.
TEST_F(Outage, AShortOneDrivesNoCellByItselfWithoutARestartTime)
{
    constexpr int withSensor = far + 1;
    putFirmware(1);
    chParms[withSensor].chg.TempMaxChanTemp = 1;
    settings.Power_Fail_Shutdown_Delay = 60;
    begin(0, 0, {near, far, withSensor});
    setSupplyFails(0, true);
    ASSERT_TRUE(eventually([] { return PFState() == PowerState::Delaying; }));
    aux->setFaults({.silent = true});
    ASSERT_TRUE(reaches(withSensor, PowerFail));
    ASSERT_TRUE(eventually([] {
        const auto points = pointsOf(withSensor);
        return !points.empty() && points.back().EndCode == Stopped;
    }));
    reset(1);
    aux->setFaults({});
    ASSERT_TRUE(reaches(far, Problem));
    setSupplyFails(0, false);
    trustMains();
    EXPECT_TRUE(reaches(withSensor, Suspended));
    processEventsFor(2s);
    EXPECT_EQ(std::tuple(stateOf(near), stateOf(far), stateOf(withSensor)),
              std::tuple(Active, Problem, Suspended));
}

// The first board to be back has already told of the mains, and nobody trusts them yet.
TEST_F(Outage, ASecondOneGivesTheBoardsTheirTimeAnew)
{
    putFirmware(1);
    settings.Power_Fail_Shutdown_Delay = 60;
    begin(0, 1, {far});
    setSupplyFails(0, true);
    ASSERT_TRUE(eventually([] { return PFState() == PowerState::Delaying; }));
    simulatedBoards[1]->setFaults({.silent = true});
    ASSERT_TRUE(reaches(far, NoController));
    setSupplyFails(0, false);
    trustMains();
    setSupplyFails(0, true);
    ASSERT_TRUE(eventually([] { return PFState() == PowerState::Delaying; }));
    processEventsFor(1500ms);
    setSupplyFails(0, false);
    ASSERT_TRUE(eventually([] { return !hasPowerFailed(); }));
    powerResumeTick();
    reset(1);
    simulatedBoards[1]->setFaults({});
    ASSERT_TRUE(reaches(far, Problem));
    trustMains();
    EXPECT_TRUE(reaches(far, Active));
}

// The polls of its load bring the news.
TEST_F(Outage, ASecondOneDoesNotMeetATestThatIsJustBeingResumed)
{
    begin(0, 60, {near, far});
    setSupplyFails(0, true);
    ASSERT_TRUE(reaches(near, PowerFail) && reaches(far, PowerFail));
    static Outage *outage;
    outage = this;
    auto &isDelayed = engine::neighbours::devices().DelayResume;
    const auto original = std::exchange(isDelayed, [](int channel) {
        if (channel == far)
            outage->setSupplyFails(0, true);
        return false;
    });
    setSupplyFails(0, false);
    trustMains();
    bool hasRun = false;
    onPolled = [&] {
        hasRun |= simulatedBoards[1]->with([](Board &each) { return each.channel(far % 8).isRunning(); });
    };
    ASSERT_TRUE(eventually([] { return PFState() == PowerState::Suspended; }));
    processEventsFor(500ms);
    onPolled = nullptr;
    isDelayed = original;
    EXPECT_FALSE(hasRun);
    setSupplyFails(0, false);
    trustMains();
    EXPECT_TRUE(reaches(near, Active) && reaches(far, Active));
}

// Its board dies as the mains fail, and is back before them.
TEST_F(Outage, NoTestIsRestartedInTheMidstOfOne)
{
    putFirmware(1);
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    settings.Power_Fail_Shutdown_Delay = 60;
    begin(0, 60, {near, far});
    setSupplyFails(0, true);
    ASSERT_TRUE(eventually([] { return PFState() == PowerState::Delaying; }));
    simulatedBoards[1]->setFaults({.silent = true});
    ASSERT_TRUE(reaches(far, NoController));
    for (int second = 0; second < 100 && PFState() != PowerState::Suspended; ++second)
        powerFailTick();
    reset(1);
    simulatedBoards[1]->setFaults({});
    bool hasRun = false;
    onPolled = [&] {
        hasRun |= simulatedBoards[1]->with([](Board &each) { return each.channel(far % 8).isRunning(); });
    };
    ASSERT_TRUE(eventually([this] { return status[far].RF2 == records::StopReason::BoardReset; }));
    processEventsFor(2s);
    onPolled = nullptr;
    EXPECT_FALSE(hasRun);
    setSupplyFails(0, false);
    trustMains();
    EXPECT_TRUE(reaches(near, Active) && reaches(far, Active));
}

// A first flicker has reset it.
TEST_F(Outage, TestsGoOnBehindItWhoseBoardWasJustRestartingThem)
{
    putFirmware(1);
    failWhileBoardRestartsTests(60);
    ASSERT_TRUE(reaches(last, Problem));
    setSupplyFails(0, false);
    trustMains();
    EXPECT_TRUE(reaches(far, Active) && reaches(last, Active));
}

// The failure itself resets it once more.
TEST_F(Outage, NoTestGoesOnBehindOneBeyondTheLimitWhoseBoardWasJustRestartingIt)
{
    putFirmware(2);
    failWhileBoardRestartsTests(0);
    reset(1);
    setSupplyFails(0, false);
    trustMains();
    ASSERT_TRUE(eventually([this] { return downloadBoard == 1; }));
    ASSERT_TRUE(eventually([this] { return downloadBoard == -1; }));
    processEventsFor(1s);
    EXPECT_EQ(std::pair(stateOf(far), stateOf(last)), std::pair(PowerFail, PowerFail));
}

// Its board was out of reach as the mains failed, and is back only when all is over.
TEST_F(Outage, NoTestIsRestartedBehindOneBeyondTheLimit)
{
    putFirmware(1);
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    begin(0, 1, {near, far});
    simulatedBoards[1]->setFaults({.silent = true});
    ASSERT_TRUE(reaches(far, NoController));
    setSupplyFails(0, true);
    ASSERT_TRUE(reaches(near, PowerFail));
    for (int second = 0; second < 100 && PFState() != PowerState::ShutDown; ++second)
        powerFailTick();
    setSupplyFails(0, false);
    trustMains();
    reset(1);
    simulatedBoards[1]->setFaults({});
    ASSERT_TRUE(eventually([this] { return status[far].RF2 == records::StopReason::BoardReset; }));
    ASSERT_TRUE(eventually([this] { return downloadBoard == -1; }));
    processEventsFor(1s);
    EXPECT_EQ(std::pair(stateOf(near), stateOf(far)), std::pair(PowerFail, PowerFail));
    engine->ResumePosDLL(far, 0);
    EXPECT_TRUE(reaches(far, Active));
}

// The silent board suspends the others for no longer than the outage lasts.
TEST_F(Outage, IsOverForAllWhereAProblemSuspendsAll)
{
    putFirmware(1);
    settings.ProblemSuspendsAll = records::wordTrue;
    settings.Power_Fail_Shutdown_Delay = 60;
    begin(0, 60, {near, far});
    onPolled = auditTick;
    setSupplyFails(0, true);
    ASSERT_TRUE(eventually([] { return PFState() == PowerState::Delaying; }));
    simulatedBoards[1]->setFaults({.silent = true});
    ASSERT_TRUE(reaches(near, PowerFail));
    setSupplyFails(0, false);
    trustMains();
    ASSERT_TRUE(reaches(near, Active));
    processEventsFor(1s);
    EXPECT_EQ(stateOf(near), Active) << "the other board is awaited";
    reset(1);
    simulatedBoards[1]->setFaults({});
    EXPECT_TRUE(reaches(far, Active));
    EXPECT_EQ(stateOf(near), Active);
}

// Its state tells of the reset, where one that was stopped a moment before that is suspended.
TEST_F(Outage, ATestThatIsStoppedBehindAResetIsNoProblemForTheOthers)
{
    constexpr int stopped = far + 1;
    putFirmware(1);
    settings.ProblemSuspendsAll = records::wordTrue;
    settings.Power_Fail_Shutdown_Delay = 60;
    begin(0, 60, {near, far, stopped});
    onPolled = auditTick;
    setSupplyFails(0, true);
    ASSERT_TRUE(eventually([] { return PFState() == PowerState::Delaying; }));
    reset(1);
    engine->ChStopDLL(stopped, records::wordTrue, 0);
    ASSERT_TRUE(reaches(stopped, Problem));
    setSupplyFails(0, false);
    trustMains();
    ASSERT_TRUE(reaches(near, Active) && reaches(far, Active));
    processEventsFor(1s);
    EXPECT_EQ(std::tuple(stateOf(near), stateOf(far), stateOf(stopped)), std::tuple(Active, Active, Problem));
}

// Another channel's stored points leave the board no time to tell how far the only level is.
TEST_F(Outage, AShortOneIsOverAlsoForAWaveformThatHasJustBegun)
{
    constexpr int recorder = far + 1;
    putFirmware(1);
    putWaveform("Drive", levels("C|I|1|||9999||||T|9999|4"));
    settings.Power_Fail_Shutdown_Delay = 60;
    switchOnWith(0, 60);
    start({rest().end("StepTime", " = ", "0:1:0", "002"), Step("ZodeZaro", "", "Drive"), endStep()}, {far});
    start({charge("0.1").end("StepTime", " = ", "9:0:0").report("StepTime", "0:0:0.04"), endStep()},
          {recorder});
    ASSERT_TRUE(reaches(far, Active) && reaches(recorder, Active));
    engine->MainTimerEnabled(0);
    simulatedBoards[1]->with([](Board &each) {
        while (each.channel(recorder % 8).status().Rec_Number < 4000)
            each.tick();
    });
    simulatedBoards[1]->setFaults({.lateReplies = 100'000, .delay = 3ms});
    restart();
    boards[0].PowerFailFlag |= 1;
    const auto plays = [this] {
        return simulatedBoards[1]->with([](Board &each) { return each.channel(far % 8).amperes() > 0.9; });
    };
    ASSERT_TRUE(eventually(plays));
    processEventsFor(1s);
    setSupplyFails(0, true);
    ASSERT_TRUE(eventually([] { return PFState() == PowerState::Delaying; }));
    reset(1);
    ASSERT_TRUE(reaches(far, Problem));
    setSupplyFails(0, false);
    trustMains();
    EXPECT_TRUE(eventually(plays));
}

// The second one gets its firmware behind the first.
TEST_F(Outage, BoardsThatAreResetTogetherRestartTheirTestsWhereAProblemSuspendsAll)
{
    putFirmware(1);
    settings.ProblemSuspendsAll = settings.AutoRestartAfterBrdReset = records::wordTrue;
    begin(0, 60, {near, near + 1, far});
    onPolled = auditTick;
    reset(0), reset(1);
    ASSERT_TRUE(eventually([this] { return status[far].RF2 == records::StopReason::BoardReset; }));
    EXPECT_TRUE(reaches(near, Active) && reaches(near + 1, Active) && reaches(far, Active));
}

TEST_F(Outage, OfTheNetworkStopsNoTestWhoseSensorIsBackBehindItsBoard)
{
    chParms[near].chg.TempMaxChanTemp = 1;
    begin(0, 60, {near});
    simulatedBoards[0]->setFaults({.silent = true});
    aux->setFaults({.silent = true});
    ASSERT_TRUE(eventually([this] { return countEvents(1, 31) == 2; }, 20s));
    simulatedBoards[0]->setFaults({});
    ASSERT_TRUE(reaches(near, Active));
    processEventsFor(1s);
    aux->setFaults({});
    ASSERT_TRUE(eventually([this] { return countEvents(1, 32) == 2; }, 20s));
    EXPECT_EQ(stateOf(near), Active);

    aux->setFaults({.silent = true});
    EXPECT_TRUE(reaches(near, Problem));
}

// Each return would give its cells some more seconds.
TEST_F(Outage, ABoardThatKeepsDroppingOutIsNotDrivenWithoutItsSensor)
{
    chParms[near].chg.TempMaxChanTemp = 1;
    begin(0, 60, {near});
    simulatedBoards[0]->setFaults({.silent = true});
    aux->setFaults({.silent = true});
    ASSERT_TRUE(eventually([this] { return countEvents(1, 31) == 2; }, 20s));
    for (int drops = 1; drops <= 6 && countEvents(1, 541) == 0; ++drops) {
        simulatedBoards[0]->setFaults({});
        ASSERT_TRUE(eventually([&] { return countEvents(1, 32) == drops; }, 20s));
        processEventsFor(1s);
        simulatedBoards[0]->setFaults({.silent = true});
        ASSERT_TRUE(eventually([&] { return countEvents(1, 31) == 2 + drops; }, 20s));
    }
    EXPECT_EQ(countEvents(1, 541), 1);
}

TEST_F(Outage, TestsWithASensorAreRestartedWithItUnlessSomebodyStopsThem)
{
    constexpr int stopped = 2;
    putFirmware(2);
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    chParms[near].chg.TempMaxChanTemp = chParms[stopped].chg.TempMaxChanTemp = 1;
    begin(0, 60, {near, stopped});
    resetWithAuxBoard();
    ASSERT_TRUE(reaches(near, Problem) && reaches(stopped, Problem));
    EXPECT_TRUE(engine::link::goesOnUnlessStopped(stopped)) << "an alarm would let it start";
    engine->ChStopDLL(stopped, records::wordTrue, 0);
    ASSERT_TRUE(reaches(near, Active));
    processEventsFor(1s);
    EXPECT_EQ(std::pair(stateOf(near), stateOf(stopped)), std::pair(Active, Problem));
    EXPECT_EQ(countEvents(1, 541), 0);
}

// The board that switches it has forgotten that.
TEST_F(Outage, ACellIsDrivenOnlyWithItsContactorClosed)
{
    constexpr int channel = 0;
    putFirmware(2);
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    settings.Special_GUI = records::DigitalIoVariant;
    const auto contactor = [this] {
        return aux->with([](simulator::AuxBoard &each) { return +each.groupOutputs[1][0]; });
    };
    begin(0, 60, {near});
    start({Step("I/O Out ", "", "00000001").end("StepTime", " = ", "0:0:1", "002"),
           charge("1").end("StepTime", " = ", "9:0:0"), endStep()},
          {channel});
    ASSERT_TRUE(eventually([&] { return contactor() == 1 && status[channel].Step == 1; }));
    resetWithAuxBoard();
    ASSERT_TRUE(reaches(channel, Problem) && reaches(channel, Active));
    EXPECT_EQ(contactor(), 1);
}

// Its board takes the stop only when it tells of the channel again.
TEST(FormationOutage, TheOperatorIsToldOfATestThatWasOutOfReachBeyondTheLimit)
{
    constexpr int channel = 1;
    Tester tester(engine::linkedApi(), {.systemType = 1});
    tester.boards[0].minorTic = 1953;
    tester.addBoard();
    tester.switchOn();
    tester.start({charge("0.01").end("StepTime", " = ", "9:0:0"), endStep()}, {channel});
    ASSERT_TRUE(tester.reaches(channel, Active));
    tester.simulatedBoards[0]->setFaults({.silent = true});
    ASSERT_TRUE(tester.reaches(channel, NoController));
    CheckPowerFailFlag(0);
    for (int second = 0; second < 100 && PFState() != PowerState::Idle; ++second)
        powerFailTick();
    EXPECT_TRUE(
        eventually([&] { return tester.user.seen().join(u' ').contains("The power was away too long"); }));
    tester.simulatedBoards[0]->setFaults({});
    EXPECT_TRUE(tester.reaches(channel, PowerFail));
}

struct HighPowerOutage : Outage {
    HighPowerOutage() : Outage(5) {}
};

TEST_F(HighPowerOutage, ResumesOneTestAfterTheOther)
{
    putFirmware(1);
    switchOnWith(0, 60);
    for (const int channel : {far, far + 1}) {
        start({rest().end("StepTime", " = ", "0:0:6", "002"), charge("1").end("StepTime", " = ", "9:0:0"),
               endStep()},
              {channel});
        ASSERT_TRUE(reaches(channel, Active));
    }
    simulatedBoards[1]->setFaults({.silent = true});
    ASSERT_TRUE(reaches(far, NoController) && reaches(far + 1, NoController));
    setSupplyFails(0, true);
    ASSERT_TRUE(eventually([] { return PFState() == PowerState::Suspended; }));
    reset(1);
    simulatedBoards[1]->setFaults({});
    ASSERT_TRUE(reaches(far, Problem) && reaches(far + 1, Problem));
    setSupplyFails(0, false);
    trustMains();
    EXPECT_TRUE(reaches(far, Active) && reaches(far + 1, Active));
}

} // namespace
