#include "engine/library/tests/journey.h"
#include "platform/bytes.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/positionflags.h"

#include <numeric>

// A formation tester: its boards hold one step at a time, and the program gives them the next.
using namespace test;
using enum records::ChannelState;
using formats::TTimeData;

namespace {

Step minute(Step step, const char *next)
{
    return step.end("StepTime", " = ", "0:1:0", next).report("StepTime", "0:1:0");
}

class Formation : public testing::Test, protected Tester
{
protected:
    Formation() : Tester({.systemType = 1, .channels = 256}) {}

    void SetUp() override
    {
        boards[0].minorTic = 1953; // half a second a tick
        addBoard(Transport::Udp, 200).waitForTester();
        switchOn();
    }

    void TearDown() override { EXPECT_EQ(countEvents(0, 102), 0); }

    // While the program is away.
    void goOnAlone(int ticks)
    {
        engine->MainTimerEnabled(0);
        simulatedBoards[0]->with([=](simulator::Board &board) {
            for (int tick = 0; tick < ticks; ++tick)
                board.tick();
        });
    }

    static std::vector<TTimeData> pointsOf(int channel)
    {
        return pointsIn(sysPath
                        + QString::asprintf("\\Active\\B%03d\\Cell.%04d", channel / 128, channel + 1));
    }
};

TEST_F(Formation, ChannelsGoThroughTheirLoopsToTheEnd)
{
    const std::vector channels{0, 127, 128, 255};
    start({Step("AdvCycle"), Step("  Do 1  "), minute(charge("2"), "004"), minute(discharge("1"), "005"),
           Step(" Loop 1 ").end("Loop Cnt", " = ", "2", "006"), minute(rest(), "007"), endStep()},
          channels);
    for (const int channel : channels) {
        ASSERT_TRUE(reaches(channel, Completed)) << channel;
        const auto points = pointsOf(channel);
        expectNoGaps(points);
        EXPECT_EQ(history(points), "C2 D1 C2 D1 R0") << channel;
        EXPECT_NEAR(points.back().TestTime, 300, 1e-6);
        EXPECT_EQ(engine->CheckCal(channel), 0) << "a step has overwritten the board's calibration";
    }
}

TEST_F(Formation, ALoopThatIsLeftByAnEndSpoilsNoOther)
{
    const auto loop = [](const char *type, const char *count, const char *next) {
        return Step(type).end("Loop Cnt", " = ", count, next);
    };
    const auto until = [](Step step, const char *volts, const char *next) {
        return step.end("Voltage ", step.SType == Step("Dischrge").SType ? "<= " : ">= ", volts, next);
    };
    const std::pair<std::vector<Step>, const char *> cases[] = {
        {{Step("  Do 1  "), until(minute(charge("1"), "003"), "3.8", "005"), minute(rest(), "004"),
          loop(" Loop 1 ", "10", "005"), Step("  Do 1  "), minute(discharge("1"), "007"),
          loop(" Loop 1 ", "2", "008"), endStep()},
         "C1 R0 C1 D1 D1"},
        {{Step("  Do 1  "), until(discharge("1"), "3.5", "003"), Step("  Do 2  "),
          until(minute(charge("1"), "005"), "3.85", "007"), minute(rest(), "006"),
          loop(" Loop 2 ", "4", "007"), loop(" Loop 1 ", "2", "008"), endStep()},
         "D1 C1 R0 C1 R0 C1 D1 C1 R0 C1 R0 C1"},
        // A step outside leads back to its own, such as for a check-up.
        {{Step("  Do 1  "), until(minute(charge("1"), "003"), "3.8", "006"), minute(rest(), "004"),
          loop(" Loop 1 ", "2", "005"), minute(rest(), "007"), until(discharge("1"), "3.55", "001"),
          endStep()},
         "C1 R0 C1 D1 C1 R0 R0"}};
    for (int channel = 0; const auto &[steps, passed] : cases) {
        simulatedBoards[0]->with(
            [&](simulator::Board &board) { board.channel(channel).cell = {.capacity = 0.2, .charge = 0.1}; });
        start(steps, {channel});
        ASSERT_TRUE(reaches(channel, Completed));
        EXPECT_EQ(history(pointsOf(channel)), passed);
        ++channel;
    }
}

TEST_F(Formation, ACallLeavesTheLoopsOfItsCallerTheirPasses)
{
    const auto loop = [](const char *count, const char *next) {
        return Step(" Loop 1 ").end("Loop Cnt", " = ", count, next);
    };
    putProcedure(procedureFile("Inner.000"), "",
                 {Step("  Do 1  "), minute(rest(), "003"), loop("2", "004"), endStep()});
    const Step chargeTo = minute(charge("1"), "003").end("Voltage ", ">= ", "3.8", "005");
    const std::pair<std::vector<Step>, const char *> cases[] = {
        {{Step("  Do 1  "), chargeTo, minute(rest(), "004"), loop("10", "005"), call("Inner", "006", "0:1:0"),
          Step("  Do 1  "), minute(discharge("0.5"), "008"), loop("2", "009"), endStep()},
         "C1 R0 C1 R0 R0 D0.5 D0.5"},
        {{Step("  Do 1  "), minute(discharge("1"), "003"), call("Inner", "004", "0:1:0"), loop("2", "005"),
          endStep()},
         "D1 R0 R0 D1 R0 R0"},
        // A check-up that leads back into the loop.
        {{Step("  Do 1  "), chargeTo, minute(rest(), "004"), loop("2", "008"), call("Inner", "006", "0:1:0"),
          discharge("1").end("Voltage ", "<= ", "3.55", "001").report("StepTime", "0:1:0"), endStep(),
          endStep()},
         "C1 R0 C1 R0 R0 D1 C1 R0"}};
    for (int channel = 0; const auto &[steps, passed] : cases) {
        simulatedBoards[0]->with(
            [&](simulator::Board &board) { board.channel(channel).cell = {.capacity = 0.2, .charge = 0.1}; });
        start(steps, {channel});
        ASSERT_TRUE(eventually([&] {
            return positions[channel].Stat == Completed && positions[channel].SubLvl == 0;
        })) << passed;
        EXPECT_EQ(history(pointsOf(channel)), passed);
        ++channel;
    }
}

// The cell gives 0.3 Wh in that time, so the other end never comes.
TEST_F(Formation, AStepMayCountChargeAndEnergyDown)
{
    constexpr int channel = 5;
    Step step = discharge("1").end("StepTime", " = ", "0:5:0", "002").end("Watt Hr ", ">= ", "5", "002");
    step.Option3 = 'Y';
    start({step, endStep()}, {channel});
    ASSERT_TRUE(reaches(channel, Completed));
    const auto points = pointsOf(channel);
    const auto end = std::ranges::find(points, ByStepTime, &TTimeData::EndCode);
    ASSERT_NE(end, points.end());
    EXPECT_NEAR(end->TestTime, 300, 1);
    EXPECT_NEAR(end->Capacity, -1.0 / 12, 1e-4);
    EXPECT_NEAR(end->Energy, -3.54 / 12, 5e-3);
}

TEST_F(Formation, VariablesAreInTheDataFileToo)
{
    start({rest().end("StepTime", " = ", "5:0:0", "002").report(" SetVar ", "atStart: VAR1=1"), endStep()},
          {0});
    ASSERT_TRUE(eventually([&] { return positionExts[0].VarF[0] == 1; }));
    engine->ChForceStepDLL(0);
    ASSERT_TRUE(reaches(0, Completed));
    const auto points = pointsOf(0);
    expectNoGaps(points);
    EXPECT_NE(points.back().HasVarData, 0);
}

TEST_F(Formation, ASuspendedChannelGoesOnInItsStep)
{
    constexpr int channel = 5;
    start({minute(charge("1"), "002"),
           discharge("1").end("StepTime", " = ", "0:30:0", "003").report("StepTime", "0:1:0"),
           minute(rest(), "004"), endStep()},
          {channel});
    ASSERT_TRUE(eventually([&] { return status[channel].Step == 1 && status[channel].step_time > 240; }));
    engine->ChStopDLL(channel, records::wordTrue, 0);
    ASSERT_TRUE(reaches(channel, Suspended));
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(reaches(channel, Active));
    engine->ChStopDLL(channel, records::wordTrue, 0);
    ASSERT_TRUE(reaches(channel, Suspended));
    restart();
    --status[channel].Rec_Number; // as by a late reply
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(reaches(channel, Completed));

    const auto points = pointsOf(channel);
    expectNoGaps(points);
    EXPECT_EQ(history(points), "C1 D1 R0");
    EXPECT_NEAR(points.back().TestTime, 32 * 60, 1);
}

// Its board is reset between the record of its end and the next step, and the program ends twice.
TEST_F(Formation, AStepThatIsOverIsNotRepeated)
{
    constexpr int channel = 5;
    static simulator::SimulatedBoard *board;
    static const records::VBchInfoType *shown;
    board = simulatedBoards[0].get();
    shown = &status[channel];
    putFile(rootPath + "\\v5_cn256.bin", simulator::firmwareImage(46000));
    engine->CheckBinVersions();
    ASSERT_TRUE(eventually([&] { return countEvents(1, 1) == 1; }));
    engine->SetInsertQuickViewDataCallBack([](qint32) {
        if (shown->Rec_Number == 4)
            board->setFaults({.silent = true});
    });
    start({Step("  Do 1  "), minute(charge("1"), "003"), Step(" Loop 1 ").end("Loop Cnt", " = ", "2", "004"),
           minute(rest(), "005"), endStep()},
          {channel});
    ASSERT_TRUE(eventually([&] { return pointsOf(channel).size() == 4; }));
    board->with([](simulator::Board &each) { each.reset(); });
    restart();
    board->setFaults({});
    engine->CheckBinVersions();
    ASSERT_TRUE(reaches(channel, Problem));
    restart();
    const auto followsBoard = [&] {
        return status[channel].GOTO_byte1 == 0 && positions[channel].Stat == Problem;
    };
    ASSERT_TRUE(eventually(followsBoard));
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(reaches(channel, Completed));
    EXPECT_NEAR(pointsOf(channel).back().TestTime, 180, 1e-6);
}

// Nobody looks at the alarm inputs before all channels have been followed.
TEST_F(Formation, ABoardThatIsBackTellsOfItsWaitingChannelsOnce)
{
    constexpr int mostPolls = 3000; // of 256 channels
    std::vector<int> channels(20);
    std::iota(channels.begin(), channels.end(), 0);
    start({Step("EnvChmbr").end("DegreesC", " = ", "25", "002"), minute(rest(), "003"), endStep()}, channels);
    const auto allWait = [&] {
        return std::ranges::all_of(channels, [&](int each) { return positions[each].Stat == Waiting; });
    };
    ASSERT_TRUE(eventually(allWait));
    simulator::SimulatedBoard &board = *simulatedBoards[0];
    board.setFaults({.silent = true});
    ASSERT_TRUE(reaches(0, NoController));

    int most = 0;
    onMainTimer = [&, usualWork = onMainTimer] {
        const auto polls = [&] { return board.with([](simulator::Board &each) { return each.heard(255); }); };
        const int before = polls();
        usualWork();
        most = std::max(most, polls() - before);
    };
    board.setFaults({});
    EXPECT_TRUE(eventually(allWait));
    EXPECT_LT(most, mostPolls);
}

TEST_F(Formation, AStopIsRecordedAlsoWhileAChannelWaitsForItsChamber)
{
    constexpr int channel = 5;
    start({minute(charge("1"), "002"), minute(rest(), "003"),
           Step("EnvChmbr").end("DegreesC", " = ", "25", "004"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Waiting));
    engine->ChStopDLL(channel, records::wordTrue, 0);
    ASSERT_TRUE(reaches(channel, Suspended));
    EXPECT_TRUE(eventually([&] {
        const TTimeData last = pointsOf(channel).back();
        return last.EndCode == Stopped && last.StepNum == 3;
    }));
}

// The program is killed when it has given a channel its next step, and not yet heard that it runs.
TEST_F(Formation, AStepThatTheLastRunHasGivenIsKnown)
{
    constexpr int channel = 5, recordSize = 264;
    const QString file = sysPath + "\\Active\\B000\\Cell.0006";
    start({Step("  Do 1  "), minute(rest(), "003"), Step("EnvChmbr").end("DegreesC", " = ", "25", "004"),
           Step(" Loop 1 ").end("Loop Cnt", " = ", "2", "005"), endStep()},
          {channel});
    for (int round = 0; round < 2; ++round) {
        ASSERT_TRUE(reaches(channel, Waiting));
        engine->MainTimerEnabled(0);
        engine->CloseLAN();
        putFile(file, contentOf(file).chopped(recordSize));
        restart();
        ASSERT_TRUE(eventually([&] { return status[channel].Step == 2; }));
        engine->ChForceStepFromToDLL(channel, 3, 4, 199, 0);
        ASSERT_TRUE(eventually([&] { return positions[channel].Stat != Waiting; }));
    }
    ASSERT_TRUE(reaches(channel, Completed));
    EXPECT_EQ(history(pointsOf(channel)), "R0 R0");
}

// The program is killed in a step of which nothing is recorded yet, and runs again when that is over.
TEST_F(Formation, AStepThatEndedWithoutTheProgramHasItsOwnNumber)
{
    constexpr int channel = 5;
    start({minute(charge("1"), "002"),
           discharge("1").end("StepTime", " = ", "0:1:0", "003").report("NoIniRec", ""),
           minute(rest(), "004"), endStep()},
          {channel});
    ASSERT_TRUE(eventually([&] { return status[channel].Step == 1; }));
    engine->MainTimerEnabled(0);
    engine->CloseLAN();
    processEventsFor(std::chrono::seconds(1));
    restart();
    ASSERT_TRUE(reaches(channel, Completed));
    EXPECT_EQ(history(pointsOf(channel)), "C1 D1 R0");
    EXPECT_EQ(std::ranges::count(pointsOf(channel), 2, &TTimeData::StepNum), 1);
}

// Such a step goes on while the program is away.
TEST_F(Formation, AStepThatTheNextRunEndsHasAllItsCharge)
{
    constexpr int channel = 5;
    start({charge("0.01").end("User Def", "", "STIME>600", "002").report("StepTime", "0:1:0"),
           minute(rest(), "003"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Active));
    goOnAlone(60'000);
    simulatedBoards[0]->setFaults({.lateReplies = 300, .delay = std::chrono::milliseconds(10)});
    restart();
    ASSERT_TRUE(reaches(channel, Completed));
    const auto points = pointsOf(channel);
    expectNoGaps(points);
    const auto end = std::ranges::find(points, 164, &TTimeData::EndCode);
    ASSERT_NE(end, points.end());
    EXPECT_GE(end->StepTime, 30'000);
}

TEST_F(Formation, AStepThatIsEndedByHandRightBehindARestartKeepsItsClock)
{
    constexpr int channel = 5;
    start({charge("0.01").end("StepTime", " = ", "99:0:0", "002").report("StepTime", "0:1:0"),
           minute(rest(), "003"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Active));
    goOnAlone(180'000);
    restart();
    engine->ChForceStepDLL(channel);
    ASSERT_TRUE(reaches(channel, Completed));
    const auto points = pointsOf(channel);
    expectNoGaps(points);
    EXPECT_GE(points.back().TestTime, 90'000);
}

// The program is killed when it has taken a channel out of one step, and not yet sent it on.
TEST_F(Formation, AJumpThatTheLastRunHasLeftHalfDoneCanBeResumed)
{
    constexpr int channel = 5;
    start({minute(rest(), "002"), Step("EnvChmbr").end("DegreesC", " = ", "25", "003"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Waiting));
    engine->MainTimerEnabled(0);
    simulatedBoards[0]->with([](simulator::Board &board) { board.channel(channel).terminate(); });
    restart();
    ASSERT_TRUE(reaches(channel, Suspended));
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(reaches(channel, Waiting));
    engine->ChForceStepFromToDLL(channel, 2, 3, 199, 0);
    ASSERT_TRUE(reaches(channel, Completed));
    EXPECT_EQ(history(pointsOf(channel)), "R0");
}

// The program is killed when the end of a step is recorded, and not yet heard that the channel has stopped.
TEST_F(Formation, AStepThatTheLastRunHasLeftEndsOnce)
{
    constexpr int channel = 5;
    start({charge("0.001").end("StepTime", " = ", "99:0:0", "002").report("StepTime", "0:10:0"),
           minute(rest(), "003"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Active));
    engine->ChForceStepFromToDLL(channel, 1, 2, 199, 0);
    restart();
    ASSERT_TRUE(reaches(channel, Suspended));
    engine->ChForceStepDLL(channel);
    ASSERT_TRUE(reaches(channel, Completed));
    expectNoGaps(pointsOf(channel));
}

TEST_F(Formation, StepsThatAreForcedLoseNoPoint)
{
    constexpr int channel = 7;
    const auto endless = [](Step step, const char *next) {
        return step.end("StepTime", " = ", "99:0:0", next).report("StepTime", "0:10:0");
    };
    start({endless(charge("0.001"), "002"), endless(discharge("0.001"), "003"), minute(charge("1"), "004"),
           endless(rest(), "005"), minute(discharge("1"), "006"), endStep()},
          {channel});
    const auto isIn = [&](int step) {
        return eventually([&] { return status[channel].Step == step && status[channel].step_time > 10; });
    };
    ASSERT_TRUE(isIn(0));
    engine->ChForceStepDLL(channel);
    ASSERT_TRUE(isIn(1));
    engine->ChForceStepFromToDLL(channel, 2, 3, 199, 0);
    ASSERT_TRUE(isIn(3));
    engine->ChForceStepFromToDLL(channel, 4, 5, 199, 0);
    ASSERT_TRUE(reaches(channel, Completed));

    const auto points = pointsOf(channel);
    expectNoGaps(points);
    QStringList seen;
    for (const TTimeData &point : points)
        seen << QString("%1:%2").arg(point.StepNum).arg(point.EndCode);
    EXPECT_EQ(seen.join(u' '), "1:0 1:192 2:0 2:199 3:0 3:129 4:0 4:199 5:0 5:129 6:193");
}

// A channel with a smart battery is also looked at behind each reply of the battery's board.
TEST_F(Formation, APulseThatTheProgramEndsLosesNoPoint)
{
    settings.Smart_Battery_Boards = 1;
    settings.SMBPingDelay = 50;
    addSmartBatteryBoard();
    restart();
    for (const int channel : {7, 8}) {
        positions[channel].SMBbrd = channel == 8;
        start({minute(discharge("0.2"), "002"),
               Step("Pls Dis ", "Current ", "0.2")
                   .end("PulseLow", "=  ", "0.1", "003")
                   .end("PulseOn", "=  ", "0.5", "003")
                   .end("Period", "=  ", "1", "003")
                   .end("Rprt/Stp", "=  ", "100", "003")
                   .end("Puls/Rpt", "=  ", "100", "003")
                   .end("User Def", "", "STIME>60", "003"),
               minute(rest(), "004"), endStep()},
              {channel});
        ASSERT_TRUE(reaches(channel, Completed));
        const auto points = pointsOf(channel);
        expectNoGaps(points);
        EXPECT_TRUE(std::ranges::is_sorted(points, {}, &TTimeData::TestTime));
    }
}

// The program has given the channel its last step, and not yet heard that this is over.
TEST_F(Formation, ATestThatIsForcedOnAsItEndsDoesSoOnce)
{
    void (*const toNextStep)(engine::EngineLibrary &, int) = [](auto &engine, int channel) {
        engine.ChForceStepDLL(channel);
    };
    void (*const jump)(engine::EngineLibrary &, int) = [](auto &engine, int channel) {
        engine.ChForceStepFromToDLL(channel, 1, 2, 199, 0);
    };
    for (const auto &[channel, force] : {std::pair(5, toNextStep), {6, jump}}) {
        start({minute(rest(), "002"), endStep()}, {channel});
        ASSERT_TRUE(eventually([&] {
            return (simulatedBoards[0]->status(channel).RF1 & records::modeCodeMask) == simulator::Complete;
        }));
        force(*engine, channel);
        ASSERT_TRUE(reaches(channel, Completed));
        processEventsFor(std::chrono::milliseconds(200));
        const auto points = pointsOf(channel);
        expectNoGaps(points);
        EXPECT_EQ(std::ranges::count(points, Finished, &TTimeData::EndCode), 1);
    }
}

// The steps of a test outlive its reset.
TEST_F(Formation, AForcedStepStartsNoFreeChannelAndNoneInAnOutage)
{
    constexpr int failing = 5, free = 6;
    simulator::SimulatedBoard &board = *simulatedBoards[0];
    const auto endless = [](Step step) { return step.end("StepTime", " = ", "99:0:0"); };
    const auto starts = [&] { return board.with([](simulator::Board &each) { return each.heard(24); }); };
    boards[0].PowerFailFlag |= 1; // it senses outages
    start({endless(charge("0.01")), endless(discharge("0.01")), endStep()}, {failing, free});
    ASSERT_TRUE(reaches(failing, Active) && reaches(free, Active));
    engine->ResetChan(free);
    ASSERT_TRUE(reaches(free, Available));
    board.with([](simulator::Board &each) { each.supplyFails = true; });
    ASSERT_TRUE(reaches(failing, PowerFail));
    const int before = starts();
    for (const int channel : {free, failing}) {
        engine->ChForceStepDLL(channel);
        engine->ChForceStepFromToDLL(channel, 1, 2, 199, 0);
    }
    processEventsFor(std::chrono::milliseconds(500)); // a jump waits for the next status
    EXPECT_EQ(starts(), before);
}

// On this system type its stop comes with its next status.
TEST_F(Formation, AStepThatIsForcedAsThePowerFailsWaitsForIt)
{
    constexpr int forced = 5, jumping = 6;
    const auto endless = [](Step step) { return step.end("StepTime", " = ", "99:0:0"); };
    const auto starts = [this] {
        return simulatedBoards[0]->with([](simulator::Board &each) { return each.heard(24); });
    };
    start({endless(charge("0.01")), endless(discharge("0.01")), endStep()}, {forced, jumping});
    ASSERT_TRUE(reaches(forced, Active) && reaches(jumping, Active));
    const int before = starts();
    engine->ChForceStepFromToDLL(jumping, 1, 2, 199, 0);
    for (const int channel : {jumping, forced})
        positions[channel].Flags |= records::powerFailurePendingFlag;
    engine->ChForceStepDLL(forced);
    EXPECT_TRUE(reaches(jumping, PowerFail) && reaches(forced, PowerFail));
    EXPECT_EQ(starts(), before);
    engine->ResumePosDLL(jumping, 0);
    ASSERT_TRUE(reaches(jumping, Active));
    EXPECT_EQ(status[jumping].Step, 1);
    engine->ChForceStepDLL(jumping);
    ASSERT_TRUE(reaches(jumping, Completed));
    expectNoGaps(pointsOf(jumping));
}

TEST_F(Formation, AForcedStepMayLeadOutOfTheLastLoop)
{
    constexpr int channel = 5;
    start({Step("  Do 1  "), charge("0.01").end("StepTime", " = ", "99:0:0", "003"),
           Step(" Loop 1 ").end("Loop Cnt", " = ", "1", "128"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Active));
    engine->ChForceStepDLL(channel);
    EXPECT_TRUE(reaches(channel, Completed));
    EXPECT_EQ(user.seen(), QStringList());
}

// What lies behind its 1,024 bytes is another's.
TEST_F(Formation, AStepChangeReadsOnlyTheMemoryOfItsChannel)
{
    constexpr quint8 calibration = 112, readMemory = 3;
    constexpr int channel = 5, addressAt = 15, messageAt = 17;
    std::atomic<int> last = 0;
    simulatedBoards[0]->with([&](simulator::Board &each) {
        each.watch = [&] {
            const QByteArray &request = each.lastRequest(calibration);
            if (platform::valueAt<records::MdlParam>(request, messageAt).cal.MessageType == readMemory)
                last = std::max<int>(last, platform::valueAt<quint16>(request, addressAt));
        };
    });
    start({minute(charge("1"), "002"), minute(rest(), "003"), endStep()}, {channel});
    EXPECT_TRUE(reaches(channel, Completed));
    simulatedBoards[0]->with([](simulator::Board &each) { each.watch = nullptr; });
    EXPECT_GT(last, 0);
    EXPECT_LT(last, 1024);
}

TEST_F(Formation, ACalledProcedureReturns)
{
    constexpr int channel = 255;
    putProcedure(procedureFile("Inner.000"), "", {minute(charge("2"), "002"), endStep()});
    start({minute(charge("1"), "002"), Step("SubRout ", "", "Inner").end("StepTime", " = ", "0:1:0", "003"),
           minute(discharge("1"), "004"), endStep()},
          {channel});
    ASSERT_TRUE(
        eventually([&] { return positions[channel].Stat == Completed && positions[channel].SubLvl == 0; }));
    const auto points = pointsOf(channel);
    expectNoGaps(points);
    EXPECT_EQ(history(points), "C1 C2 D1");
}

TEST_F(Formation, GoesOnBehindAnOutputAndInAnAutomaticRange)
{
    start({Step("I/O Out ", "", "00000001"), minute(charge("2", 'A').limit("Voltage ", "3.65"), "003"),
           endStep()},
          {0});
    ASSERT_TRUE(reaches(0, Completed));
    const auto points = pointsOf(0);
    expectNoGaps(points);
    EXPECT_EQ(points.back().StepNum, 3);
    EXPECT_NEAR(points.back().TestTime, 60, 1);
}

TEST(FormationInputs, StandInTheFirstDataPointToo)
{
    constexpr quint16 reading = 1234, assignment[] = {0, 1}; // the first channel has the first input
    Tester tester({.systemType = 1, .auxBoards = 1});
    tester.settings.AUXPingDelay = 3000; // longer than a start takes
    tester.boards[0].minorTic = 1953;
    tester.auxBoards[0].Panel[0].Kind = 1;
    tester.auxBoards[0].Panel[0].Input[0].Cal = {1, 0};
    putFile(Tester::sysPath + "\\AuxAssignment.dat", platform::bytesOf(assignment).toByteArray());
    tester.addBoard(Bench::Transport::Udp, 200).waitForTester();
    tester.addAuxBoard().with([](simulator::AuxBoard &board) { board.inputs[0] = reading; });
    tester.switchOn();
    ASSERT_TRUE(eventually([&] { return tester.status[0].aux_data.AsWords[0] == reading; }));
    tester.start({minute(rest(), "002"), endStep()}, {0});
    ASSERT_TRUE(tester.reaches(0, Completed));

    formats::TReadDataFile file(Tester::sysPath + "\\Active\\B000\\Cell.0001");
    TTimeData point;
    float value = 0;
    ASSERT_EQ(file.LoadNextTimeData(point), formats::Delivered);
    ASSERT_EQ(file.GetAuxData(0, value), formats::Delivered);
    EXPECT_EQ(value, reading);
}

} // namespace
