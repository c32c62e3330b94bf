#include "engine/library/tests/onechannel.h"
#include "records/positionext.h"

using namespace test;
using enum records::ChannelState;

namespace {

constexpr int channel = 1;

class ForcedSteps : public testing::TestWithParam<int>, protected Tester
{
protected:
    ForcedSteps() : Tester({.systemType = qint16(GetParam())}) {}
};

TEST_P(ForcedSteps, EndOneStepEachWhenTheCommandOrItsAnswerIsLost)
{
    using simulator::Faults;
    simulator::SimulatedBoard &board = addBoard();
    board.waitForTester();
    switchOn();
    const auto endless = [](Step step, const char *next) {
        return step.end("StepTime", " = ", "99:0:0", next);
    };
    start({endless(rest(), "002"), Step("  Do 1  "), endless(charge("0.1"), "004"), loop("3", "005"),
           endless(rest(), "006"), endless(charge("0.2"), "007"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Active));
    const auto isIn = [&](int step, int passesLeft) {
        return eventually(
            [&] { return status[channel].Step == step && status[channel].loopcount[0] == passesLeft; });
    };
    const struct {
        Faults faults;
        int step, passesLeft;
    } cases[] = {{{.lostRequests = 1}, 2, 0},
                 {{.lostReplies = 1}, 2, 2},
                 {{.lostRequests = 2}, 2, 1},
                 {{.lostReplies = 1}, 4, 0}};
    for (const auto &[faults, step, passesLeft] : cases) {
        board.setFaults(faults);
        engine->ChForceStepDLL(channel);
        ASSERT_TRUE(isIn(step, passesLeft)) << step << ' ' << passesLeft;
    }
    board.setFaults({.lostRequests = 1});
    engine->ChForceStepFromToDLL(channel, 5, 6, 199, 0);
    EXPECT_TRUE(isIn(5, 0));
}

INSTANTIATE_TEST_SUITE_P(, ForcedSteps, testing::Values(0, 1, 3, 4, 7));

class MissedEnds : public ForcedSteps
{
protected:
    static Step chargingStep()
    {
        return GetParam() == 7 ? Step("Chg Func", "Current ", "0.1|0.1+STIME*0") : charge("0.1");
    }

    // What the board has stored alone tells of it, on types 0 and 7 for a second.
    static void passPeakUnseen(simulator::SimulatedBoard &board, int ticksOnEachSide)
    {
        board.with([&](simulator::Board &each) {
            for (const double volts : {4.2, 4.0}) {
                each.channel(channel).appliedVolts = volts;
                for (int ticks = 0; ticks < ticksOnEachSide; ++ticks)
                    each.tick();
            }
        });
        board.setFaults({.lateReplies = 100'000, .delay = std::chrono::milliseconds(3)});
    }

    void startUntilPeak(simulator::SimulatedBoard &board, const Step &step = chargingStep())
    {
        board.waitForTester();
        switchOn();
        start({Step(step)
                   .end("Voltage ", "<pk", "0.1", "002")
                   .report("StepTime", "0:0:0.1")
                   .report(" SetVar ", "atMAX: VAR1=V"),
               timed(rest(), "9:0:0", "003"), endStep()},
              {channel});
        ASSERT_TRUE(reaches(channel, Active));
    }

    void passPeakWhileAway(simulator::SimulatedBoard &board, int ticksOnEachSide = 2000)
    {
        startUntilPeak(board);
        engine->MainTimerEnabled(0);
        passPeakUnseen(board, ticksOnEachSide);
        restart();
    }
};

// The program was away while the cells were above 4 V. One still is, the other has come to its step once
// more.
TEST_P(MissedEnds, AreMadeUpForBeforeTheBoardHasToldAll)
{
    constexpr int still = 1, anew = 2;
    simulator::SimulatedBoard &board = addBoard();
    board.waitForTester();
    switchOn();
    start({Step("  Do 1  "),
           chargingStep()
               .end("StepTime", " = ", "0:1:40", "003")
               .end("User Def", "", "V>4", "005")
               .report("StepTime", "0:0:0.1"),
           loop("9", "004"), timed(rest(), "9:0:0", "005"), timed(rest(), "9:0:0", "006"), endStep()},
          {still, anew});
    ASSERT_TRUE(reaches(still, Active));
    ASSERT_TRUE(reaches(anew, Active));
    engine->MainTimerEnabled(0);
    board.with([](simulator::Board &each) {
        each.channel(anew).appliedVolts = 4.1;
        while (each.channel(anew).status().loopcount[0] == 0)
            each.tick();
        each.channel(anew).appliedVolts = 3.5;
        each.channel(still).appliedVolts = 4.1;
        for (int ticks = 0; ticks < 5000; ++ticks)
            each.tick();
    });
    board.setFaults({.lateReplies = 100'000, .delay = std::chrono::milliseconds(3)});
    const int stored = board.status(still).Rec_Number;
    restart();
    ASSERT_TRUE(eventually([&] { return board.status(still).Step == 4; }));
    EXPECT_LT(status[still].Rec_Number, stored) << "the end waits until the store is empty";
    ASSERT_TRUE(eventually([&] { return status[anew].Rec_Number >= stored; }));
    EXPECT_EQ(board.status(anew).Step, 1);
}

TEST_P(MissedEnds, GoByAPeakWhileTheProgramWasAway)
{
    simulator::SimulatedBoard &board = addBoard();
    passPeakWhileAway(board);
    EXPECT_TRUE(eventually([&] { return board.status(channel).Step == 1; }));
}

// The peak is among what a reset board had yet to tell, and doesn't come again.
TEST_P(MissedEnds, HoldAlsoForABoardThatIsResetBeforeItHasToldOfThem)
{
    putFile(rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    simulator::SimulatedBoard &board = addBoard();
    passPeakWhileAway(board, 8000);
    ASSERT_TRUE(eventually([&] { return board.status(channel).Step == 1; }));
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(reaches(channel, Problem));
    engine->ResumePosDLL(channel, 0);
    EXPECT_TRUE(eventually([&] { return board.status(channel).Step == 1; }));
}

// A loop around one step never shows another.
TEST_P(MissedEnds, EndOnlyTheirOwnPassOfALoop)
{
    simulator::SimulatedBoard &board = addBoard();
    board.waitForTester();
    switchOn();
    start({Step("  Do 1  "),
           chargingStep()
               .end("StepTime", " = ", "9:0:0", "003")
               .end("User Def", "", "V>4", "003")
               .report("StepTime", "0:0:0.1"),
           loop("9", "004"), timed(rest(), "9:0:0", "005"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Active));
    engine->MainTimerEnabled(0);
    board.with([](simulator::Board &each) {
        each.channel(channel).appliedVolts = 4.1;
        for (int ticks = 0; ticks < 5000; ++ticks)
            each.tick();
    });
    board.setFaults({.lateReplies = 100'000, .delay = std::chrono::milliseconds(3)});
    const int stored = board.status(channel).Rec_Number;
    restart();
    const auto passesLeft = [&] { return board.status(channel).loopcount[0]; };
    ASSERT_TRUE(eventually([&] { return passesLeft() == 8; }));
    board.with([](simulator::Board &each) { each.channel(channel).appliedVolts = 3.5; });
    ASSERT_TRUE(eventually([&] { return status[channel].Rec_Number >= stored; }));
    processEventsFor(std::chrono::seconds(3));
    EXPECT_EQ(passesLeft(), 8);
    EXPECT_EQ(board.status(channel).Step, 1);
}

INSTANTIATE_TEST_SUITE_P(, MissedEnds, testing::Values(0, 7)); // the second with a function

class LinkOutages : public MissedEnds
{
};

// The link is away for a moment while the cell is just past its peak.
TEST_P(LinkOutages, LetNoEndCountAnew)
{
    simulator::SimulatedBoard &board = addBoard();
    startUntilPeak(board);
    const auto setVolts = [&](double volts) {
        board.with([&](simulator::Board &each) { each.channel(channel).appliedVolts = volts; });
    };
    setVolts(4.2);
    ASSERT_TRUE(eventually([&] { return positionExts[channel].VarF[0] > 4.19; }));
    setVolts(4.15);
    ASSERT_TRUE(eventually([&] { return status[channel].voltage * 5.0 / 65535 < 4.16; }));
    board.setFaults({.silent = true});
    ASSERT_TRUE(reaches(channel, NoController));
    board.setFaults({});
    ASSERT_TRUE(reaches(channel, Active));
    setVolts(4.07);
    EXPECT_TRUE(eventually([&] { return board.status(channel).Step == 1; }));
}

// A board stops a channel for which it has no room left. Its peak is among what is stored.
TEST_P(LinkOutages, LetNoPeakBeForgottenThatAStopFollowed)
{
    simulator::SimulatedBoard &board = addBoard();
    startUntilPeak(board);
    board.setFaults({.silent = true});
    ASSERT_TRUE(reaches(channel, NoController));
    passPeakUnseen(board, 2000);
    board.with([](simulator::Board &each) {
        each.channel(channel).stop(simulator::Problem, simulator::BufferFull);
    });
    ASSERT_TRUE(reaches(channel, Problem));
    engine->ResumePosDLL(channel, 0);
    EXPECT_TRUE(eventually([&] { return board.status(channel).Step == 1; }));
}

INSTANTIATE_TEST_SUITE_P(, LinkOutages, testing::Values(0));

class FunctionsOutOfReach : public MissedEnds
{
};

TEST_P(FunctionsOutOfReach, AreEndedByAPeakThatPassedMeanwhile)
{
    simulator::SimulatedBoard &board = addBoard();
    startUntilPeak(board, Step("Chg Func", "Current ", "0.1|0.2+STIME*0"));
    ASSERT_TRUE(eventually([&] {
        return board.with([](simulator::Board &each) { return each.channel(channel).amperes() > 0.19; });
    }));
    board.setFaults({.silent = true});
    ASSERT_TRUE(reaches(channel, NoController));
    passPeakUnseen(board, 2000);
    EXPECT_TRUE(eventually([&] { return board.status(channel).Step == 1; }));
}

INSTANTIATE_TEST_SUITE_P(, FunctionsOutOfReach, testing::Values(7));

class MissedPeaks : public MissedEnds
{
};

// These boards can't be asked where they are, so the step waits for the channel's status; a stop comes first.
TEST_P(MissedPeaks, HoldAlsoBehindASuspension)
{
    simulator::SimulatedBoard &board = addBoard();
    passPeakWhileAway(board);
    engine->ChStopDLL(channel, records::wordTrue, 0);
    ASSERT_TRUE(reaches(channel, Suspended));
    engine->ResumePosDLL(channel, 0);
    EXPECT_TRUE(eventually([&] { return board.status(channel).Step == 1; }));
}

INSTANTIATE_TEST_SUITE_P(, MissedPeaks, testing::Values(3));

class BegunFunctions : public ForcedSteps
{
};

// The program ends before it has given the first set point, and the cell rests meanwhile.
TEST_P(BegunFunctions, AreNotEndedByTheirInitialCurrent)
{
    simulator::SimulatedBoard &board = addBoard();
    board.waitForTester();
    switchOn();
    start({Step("Chg Func", "Current ", "0.01|0.1+STIME*0")
               .end("User Def", "", "I<0.05", "002")
               .report("StepTime", "0:0:0.1"),
           timed(rest(), "9:0:0", "003"), endStep()},
          {channel});
    ASSERT_TRUE(eventually([&] { return status[channel].Rec_Number > 0; }));
    engine->MainTimerEnabled(0);
    board.with([](simulator::Board &each) {
        for (int ticks = 0; ticks < 2000; ++ticks)
            each.tick();
    });
    restart();
    EXPECT_TRUE(eventually([&] {
        return board.with([](simulator::Board &each) { return each.channel(channel).amperes() > 0.09; });
    }));
}

INSTANTIATE_TEST_SUITE_P(, BegunFunctions, testing::Values(7));

class PulseSteps : public ForcedSteps
{
};

// No board jumps out of a pulse. Behind this one a loop would cycle the cell on.
TEST_P(PulseSteps, LeadWhereTheirFunctionSays)
{
    simulator::SimulatedBoard &board = addBoard();
    board.waitForTester();
    switchOn();
    start({Step("  Do 1  "), timed(discharge("0.2"), "0:0:1", "003"),
           Step("Pls Dis ", "Current ", "0.2")
               .end("PulseLow", "=  ", "0.1", "004")
               .end("PulseOn", "=  ", "0.5", "004")
               .end("Period", "=  ", "1", "004")
               .end("Rprt/Stp", "=  ", "100", "004")
               .end("Puls/Rpt", "=  ", "100", "004")
               .end("User Def", "", "STIME>2", "006"),
           loop("3", "005"), timed(charge("1"), "9:0:0", "006"), timed(discharge("1"), "9:0:0", "007"),
           endStep()},
          {channel});
    ASSERT_TRUE(eventually([&] { return status[channel].Step == 2; }));
    EXPECT_TRUE(eventually([&] {
        return status[channel].Step == 5
               && board.with([](simulator::Board &each) { return each.channel(channel).amperes() < -0.9; });
    })) << status[channel].Step;
}

// The program was away while the first pulses ended by their number. By what the board has stored, their
// function would end them now, and take the next ones along.
TEST_P(PulseSteps, AreNotEndedByWhatTheirBoardHasStored)
{
    simulator::SimulatedBoard &board = addBoard();
    board.waitForTester();
    switchOn();
    const auto pulses = [](const char *count, const char *next) {
        return Step("Pls Dis ", "Current ", "0.2")
            .end("PulseLow", "=  ", "0.1", next)
            .end("PulseOn", "=  ", "0.5", next)
            .end("Period", "=  ", "1", next)
            .end("Rprt/Stp", "=  ", count, next)
            .end("Puls/Rpt", "=  ", "1", next);
    };
    const Step first = timed(discharge("0.2"), "0:0:1", "002"),
               next = timed(discharge("0.2"), "0:0:1", "004");
    start({first, pulses("1000", "003").end("User Def", "", "STIME>200", "003"), next, pulses("32000", "005"),
           timed(charge("1"), "9:0:0", "006"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Active));
    engine->MainTimerEnabled(0);
    board.with([](simulator::Board &each) {
        while (each.channel(channel).status().Step < 3)
            each.tick();
    });
    restart();
    ASSERT_TRUE(eventually([&] { return status[channel].Rec_Number >= board.status(channel).Rec_Number; }));
    EXPECT_EQ(board.status(channel).Step, 3);
}

// As with equal cells that were started together.
TEST_P(PulseSteps, ThatEndAtOnceOnAWholeBoardAreLeftWithinSeconds)
{
    addBoard().waitForTester();
    switchOn();
    start({timed(discharge("0.2"), "0:0:3", "002"),
           Step("Pls Dis ", "Current ", "0.2")
               .end("PulseLow", "=  ", "0.1", "003")
               .end("PulseOn", "=  ", "0.5", "003")
               .end("Period", "=  ", "1", "003")
               .end("Rprt/Stp", "=  ", "100", "003")
               .end("Puls/Rpt", "=  ", "100", "003")
               .end("User Def", "", "STIME>2", "004"),
           timed(rest(), "9:0:0", "004"), endStep()},
          {0, 1, 2, 3, 4, 5, 6, 7});
    for (int each = 0; each < 8; ++each) {
        ASSERT_TRUE(reaches(each, Completed)) << each;
        const auto points = pointsOf(each);
        const auto end = std::ranges::find(points, 199, &formats::TTimeData::EndCode);
        ASSERT_NE(end, points.end());
        EXPECT_LT(end->StepTime, 6) << each;
    }
}

INSTANTIATE_TEST_SUITE_P(, PulseSteps, testing::Values(0, 7));

} // namespace
