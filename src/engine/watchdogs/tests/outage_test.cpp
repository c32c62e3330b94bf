#include "engine/library/linkedengine.h"
#include "engine/link/commands/standstill.h"
#include "engine/watchdogs/powerfail/powerfail.h"
#include "engine/watchdogs/powerfail/suspension.h"
#include "testing/bench/tester.h"

using namespace test;
using namespace engine::watchdogs;
using namespace std::chrono_literals;
using enum records::ChannelState;
using simulator::Board;

namespace {

// The mains fail, and the boards come back one after the other. The seconds in which the tester learns to
// trust the mains again pass as fast as they are ticked.
struct Outage : testing::Test, Tester {
    static constexpr int near = 1, far = 9; // on the first and the second board

    Outage() : Tester(engine::linkedApi(), {.channels = 16}) {}

    void begin(int sensingBoard, int restartTime, const std::vector<int> &channels)
    {
        settings.Power_Fail_Restart_Time = qint16(restartTime);
        addBoard(), addBoard();
        switchOn();
        boards[sensingBoard].PowerFailFlag |= 1;
        start({charge("1").end("StepTime", " = ", "9:0:0").report("StepTime", "0:0:0.2"), endStep()},
              channels);
        for (const int channel : channels)
            ASSERT_TRUE(reaches(channel, Active));
    }

    // The loader takes a second for each 20 kB.
    static void putFirmware(int seconds)
    {
        for (const char *name : {"\\v5_cntl8_nice32.bin", "\\v5_ai.bin"})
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

    void trustMains()
    {
        ASSERT_TRUE(eventually([] { return !hasPowerFailed(); }));
        for (int second = 0; second < 100 && PFState() != PowerState::Idle; ++second)
            powerFailTick();
    }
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

} // namespace
