#include "engine/library/tests/journey.h"
#include "records/positionext.h"

using namespace test;
using enum records::ChannelState;
using formats::TTimeData;

namespace {

constexpr int ByFormula = 164;

TTimeData lastPointOf(const std::vector<TTimeData> &points, int step)
{
    return *std::find_if(points.rbegin(), points.rend(),
                         [&](const TTimeData &point) { return int(point.StepNum) == step; });
}

TEST(Formulas, ALoopThatCountsInAVariableEndsByAFormula)
{
    constexpr int channel = 5;
    Tester tester;
    tester.addBoard(Bench::Transport::Udp, 4);
    tester.switchOn();
    tester.start({charge("2")
                      .end("User Def", "", "END_IF(STIME>=1 & I>1.9);")
                      .report(" SetVar ", "atEnd: VAR1=VAR1+1")
                      .report(" SetVar ", "atMAX: VAR2=V"),
                  rest().end("User Def", "", "VAR1>=2", "003").end("User Def", "", "!FLAG1", "001"),
                  endStep()},
                 {channel});

    ASSERT_TRUE(tester.reaches(channel, Completed));
    const auto points = Tester::pointsOf(channel);
    expectNoGaps(points);
    std::vector<int> endedSteps;
    for (const TTimeData &point : points) {
        if (point.EndCode == ByFormula)
            endedSteps.push_back(int(point.StepNum));
    }
    EXPECT_EQ(endedSteps, (std::vector{1, 2, 1, 2}));
    EXPECT_GE(lastPointOf(points, 1).StepTime, 1);
    EXPECT_EQ(+tester.positionExts[channel].VarF[0], 2);
    EXPECT_NEAR(tester.positionExts[channel].VarF[1], 3.7, 0.01);
    EXPECT_TRUE(std::ranges::any_of(points, [](const TTimeData &point) { return point.HasVarData != 0; }));
}

TEST(Formulas, AFunctionStepDrivesTheCurrentUntilItAsksTooMuch)
{
    Tester tester;
    tester.addBoard(Bench::Transport::Udp, 4).with([](simulator::Board &each) { each.readSteadily(); });
    tester.switchOn();
    tester.start({Step("Dis Func", "Current ", "0.1|VAR1+1")
                      .end("StepTime", " = ", "1:0:0")
                      .report(" SetVar ", "atStart: VAR2=VAR2+1"),
                  endStep()},
                 {1});

    for (const int amperes : {1, 3}) {
        tester.positionExts[1].VarF[0] = float(amperes - 1);
        EXPECT_TRUE(eventually([&] { return tester.status[1].current == 65535 * amperes / 5; })) << amperes;
    }

    // The resume gives the board its procedure anew, with the 0.1 A that the step begins with.
    tester.engine->ChStopDLL(1, records::wordTrue, 0);
    ASSERT_TRUE(tester.reaches(1, Suspended));
    tester.engine->ResumePosDLL(1, 0);
    ASSERT_TRUE(tester.reaches(1, Active));
    EXPECT_TRUE(eventually([&] { return tester.status[1].current == 65535 * 3 / 5; }));
    EXPECT_EQ(+tester.positionExts[1].VarF[1], 1);

    tester.positionExts[1].VarF[0] = 5;
    ASSERT_TRUE(tester.reaches(1, Problem));
    EXPECT_EQ(tester.countEvents(1, 486), 1);
}

// As with equal cells that were started together.
TEST(Formulas, EndAllFunctionsOfABoardInTimeWhileTheirCurrentsChange)
{
    Tester tester;
    tester.addBoard().waitForTester();
    tester.switchOn();
    const std::vector channels{0, 1, 2, 3, 4, 5, 6, 7};
    tester.start({rest().end("StepTime", " = ", "0:0:3", "002"),
                  Step("Chg Func", "Current ", "0.2|0.2+STIME*0.02").end("User Def", "", "STIME>2", "003"),
                  endStep()},
                 channels);
    for (const int channel : channels) {
        ASSERT_TRUE(tester.reaches(channel, Completed)) << channel;
        EXPECT_LT(tester.pointsOf(channel).back().StepTime, 5) << channel;
    }
}

// Such a board never tells its status. Only in its memory one can see where a channel is, and no pulse is
// ended by that.
TEST(Formulas, EndAStepWhoseBoardHasNewPointsAsFastAsTheyAreFetched)
{
    constexpr int channel = 1, pulsing = 2;
    Tester tester({.systemType = 7});
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.switchOn();
    board.setFaults({.lateReplies = 100'000, .delay = std::chrono::milliseconds(20)});
    tester.start({charge("0.1").end("User Def", "", "STIME>1", "002").report("StepTime", "0:0:0.01"),
                  rest().end("StepTime", " = ", "9:0:0", "003"), endStep()},
                 {channel});
    tester.start({timed(discharge("0.2"), "0:0:1", "002"),
                  Step("Pls Dis ", "Current ", "0.2")
                      .end("PulseLow", "=  ", "0.1", "003")
                      .end("PulseOn", "=  ", "0.5", "003")
                      .end("Period", "=  ", "1", "003")
                      .end("Rprt/Stp", "=  ", "32000", "003")
                      .end("Puls/Rpt", "=  ", "1", "003")
                      .end("User Def", "", "STIME>3", "003"),
                  timed(rest(), "9:0:0", "004"), endStep()},
                 {pulsing});
    ASSERT_TRUE(tester.reaches(channel, Active));
    ASSERT_TRUE(eventually([&] { return board.status(pulsing).Step == 1; }));
    tester.restart();
    EXPECT_TRUE(eventually([&] { return board.status(channel).Step == 1; }));
    EXPECT_TRUE(eventually([&] { return board.status(pulsing).Step == 2; }, std::chrono::seconds(60)));
}

TEST(Formulas, VariablesAreInTheDataFileOfAWideBoardToo)
{
    Tester tester({.systemType = 3});
    tester.addBoard(Bench::Transport::Udp, 10);
    tester.switchOn();
    tester.start({charge("2")
                      .end("StepTime", " = ", "1:0:0")
                      .report("StepTime", "0:0:1")
                      .report(" SetVar ", "atStart: VAR1=1"),
                  endStep()},
                 {0});
    ASSERT_TRUE(eventually([&] { return tester.positionExts[0].VarF[0] == 1; }));
    tester.engine->ChForceStepDLL(0);
    ASSERT_TRUE(tester.reaches(0, Completed));
    const auto points = Tester::pointsIn(Bench::sysPath + "\\Active\\B000\\Cell.0001");
    expectNoGaps(points);
    EXPECT_NE(points.back().HasVarData, 0);
}

// The whole board's tests start one after another, and the first is far ahead when the last begins.
TEST(Formulas, NoneIsLostInShortFirstSteps)
{
    Tester tester;
    tester.addBoard();
    tester.switchOn();
    std::vector<int> channels(8);
    std::iota(channels.begin(), channels.end(), 0);
    tester.start({rest().end("StepTime", " = ", "0:0:0.1", "002").report(" SetVar ", "atStart: VAR1=VAR1+1"),
                  rest().end("StepTime", " = ", "0:0:0.1", "003").report(" SetVar ", "atEnd: VAR1=VAR1+1"),
                  endStep()},
                 channels);
    for (const int channel : channels) {
        ASSERT_TRUE(tester.reaches(channel, Completed));
        EXPECT_EQ(+tester.positionExts[channel].VarF[0], 2) << channel;
    }
}

} // namespace
