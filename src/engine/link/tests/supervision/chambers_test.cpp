#include "engine/link/supervision/chambers.h"

#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/tests/supervision/supervisedbench.h"
#include "engine/link/wire/requests.h"
#include "platform/time/datetime.h"
#include "records/devices/chambermode.h"
#include "records/positionext.h"
#include "testing/bench/procedure.h"

using namespace engine;
using test::asked;
using testing::ElementsAre;
using enum records::ChannelState;

namespace {

constexpr int gotoCommand = 16;
constexpr double second = 1 / 86400.0;

// Channels 0 and 1 share chamber 7, which reaches its set point when `isThere` says so.
struct Chamber : testing::Test {
    static inline bool isThere = false;

    explicit Chamber(int channels = 8) : bench({.channels = channels})
    {
        if (channels > 8)
            bench.addBoard();
        bench.settings.Environmental_Chamber = 3;
        bench.open();
        bench.positions[0].EVchamber = bench.positions[1].EVchamber = 7;
        isThere = false;
        neighbours::devices().ExchangeEVChamber = [](int number) {
            records::TEVChamberStatus &status = base::shared().chambers[number];
            if (status.ChamberState == 0)
                asked << QString("%1 to %2").arg(number).arg(status.SetTemp);
            status.ChamberState = status.ChamberState == 0 || !isThere ? 1 : 2;
        };
    }

    void arrives(int channel, int step, const test::Step &row)
    {
        bench.standsAt(channel, step, row);
        bench.reports(channel, Active, 22);
        UpdateStat();
    }

    // As if it had arrived there some time ago. Its board knows nothing of it, and isn't asked.
    void waitsAt(int channel, int step, const test::Step &row)
    {
        bench.standsAt(channel, step, row);
        bench.reports(channel, Waiting, 22);
    }

    // Channel 0's board takes the clocks, and only its answers are lost.
    void reportWithoutAnswer()
    {
        bench.giveDataFile(0);
        bench.positions[1].EVchamber = 0;
        arrives(0, 4, warm);
        ProcessEVChamber();
        ProcessEVChamber();
        bench.positionExts[0].EV_FRA_LastReport -= 90 * second;
        link::waitForTurn(0, link::Request::Command); // or a poll would notice before
        board.setFaults({.lostReplies = 100});
        ProcessEVChamber();
        EXPECT_EQ(bench.storedRecords(0).size(), 1);
        board.setFaults({});
        link::SendChannelCommand120(0, 0); // it is heard again
    }

    int gotos(int channel)
    {
        return board.with([&](simulator::Board &each) { return each.heard(quint8(gotoCommand + channel)); });
    }

    test::SupervisedBench bench;
    simulator::SimulatedBoard &board = bench.addBoard();
    records::TEVChamberStatus &chamber = bench.chambers[7];
    const test::Step warm = test::Step("EnvChmbr")
                                .end("DegreesC", " = ", "45.5")
                                .end("EVDigOut", " = ", "1x0000000000000X")
                                .report("StepTime", "0:1:0");
};

// Their board rests behind the clocks of each.
TEST(ChamberReports, OfAWholeTrayLeaveSmokeSeen)
{
    constexpr int channels = 128, smoke = 2;
    test::SupervisedBench bench({.systemType = 1, .channels = channels});
    bench.settings.Interlock_Smoke_detect = records::wordTrue;
    bench.settings.Environmental_Chamber = 3;
    bench.addBoard();
    bench.open();
    base::arrays().boardComms[0].NextPingIncr = 1;
    base::arrays().boardComms[0].NextPing = std::numeric_limits<qint64>::max() / 2; // it runs no test
    neighbours::devices().ExchangeEVChamber = [](int number) {
        base::shared().chambers[number].ChamberState = 1;
    };
    for (int channel = 1; channel < channels; ++channel) {
        bench.positions[channel].EVchamber = 7;
        bench.standsAt(channel, 0, test::Step("EnvChmbr").end("DegreesC", " = ", "45"));
        bench.reports(channel, Waiting, 22);
        bench.positionExts[channel].EV_FRA_ReportType = 1;
    }
    bench.reports(0, Active, 1);
    bench.status[0].cycle = smoke << 24;
    records::MsgType poll{};
    link::BuildPollMessage(0, poll);
    link::SendBoardMessage(poll); // the board is heard
    ProcessEVChamber();
    EXPECT_TRUE(link::mustStand(0));
}

TEST_F(Chamber, GetsItsSetPointWhenAllWaitAndReleasesThemWhenItIsThere)
{
    bench.reports(1, Active, 1);
    arrives(0, 4, warm);
    ProcessEVChamber();
    EXPECT_EQ(bench.positions[0].Stat, Waiting);
    EXPECT_EQ(chamber.ChamberState, 0);

    arrives(1, 4, warm);
    ProcessEVChamber();
    ProcessEVChamber();
    EXPECT_THAT(asked, ElementsAre("7 to 45.5"));
    EXPECT_EQ(std::tuple(+chamber.ChamberState, +chamber.SetHum, +chamber.DigOut, +chamber.DigOutMask),
              std::tuple(1, -1, 0x8000, 0x4001));

    isThere = true;
    ProcessEVChamber();
    ProcessEVChamber();
    link::ForceChamberSteps();
    EXPECT_EQ(std::pair(gotos(0), gotos(1)), std::pair(1, 0)) << "one channel a board";
    link::ForceChamberSteps();
    link::ForceChamberSteps();
    EXPECT_EQ(std::pair(gotos(0), gotos(1)), std::pair(1, 1));

    bench.reports(0, Active, 1);
    ProcessEVChamber();
    EXPECT_EQ(std::tuple(gotos(0), gotos(1), +chamber.ChamberState), std::tuple(1, 2, 3));
    bench.reports(1, Selected, 0);
    ProcessEVChamber();
    EXPECT_EQ(std::pair(+chamber.ChamberState, +bench.positions[1].EVchamber), std::pair(0, 0));
}

// Wide boards leave it in its chamber until it is cleared.
TEST_F(Chamber, IsReadForACompletedChannelThatHoldsUpNoOther)
{
    arrives(0, 4, warm);
    bench.positions[1].Stat = Completed;
    ProcessEVChamber();
    EXPECT_THAT(asked, ElementsAre("7 to 45.5"));
    EXPECT_EQ(bench.positions[1].EVchamber, 7);

    asked.clear();
    neighbours::devices().ExchangeEVChamber = [](int number) { asked << QString::number(number); };
    bench.positions[0].EVchamber = 0;
    ProcessEVChamber();
    EXPECT_THAT(asked, ElementsAre("7"));
}

TEST_F(Chamber, OfTwoStepsInARowEachGetsItsSetPoint)
{
    bench.positions[1].EVchamber = 0;
    isThere = true;
    for (const auto &[step, celsius] : {std::pair(4, "20"), {5, "30"}}) {
        arrives(0, step, test::Step("EnvChmbr").end("DegreesC", " = ", celsius));
        for (int pass = 0; pass < 3; ++pass)
            ProcessEVChamber();
        link::ForceChamberSteps();
    }
    EXPECT_THAT(asked, ElementsAre("7 to 20", "7 to 30"));
    EXPECT_EQ(gotos(0), 2);
}

// Two subroutines in a row begin with one, and what lies between is over before the chamber's next turn.
TEST_F(Chamber, OfTwoStepsWithTheSameNumberEachGetsItsSetPoint)
{
    bench.positions[1].EVchamber = 0;
    isThere = true;
    for (const char *celsius : {"20", "30"}) {
        bench.reports(0, Active, 1);
        UpdateStat();
        bench.status[0].test_time += 1000;
        arrives(0, 0, test::Step("EnvChmbr").end("DegreesC", " = ", celsius));
        for (int pass = 0; pass < 3; ++pass)
            ProcessEVChamber();
        link::ForceChamberSteps();
    }
    EXPECT_THAT(asked, ElementsAre("7 to 20", "7 to 30"));
    EXPECT_EQ(gotos(0), 2);
}

TEST_F(Chamber, OfTwoStepsInARowTheFirstLeavesNoChannelBehind)
{
    isThere = true;
    for (const int channel : {0, 1})
        arrives(channel, 4, warm);
    for (int pass = 0; pass < 3; ++pass)
        ProcessEVChamber();
    arrives(0, 5, warm);
    ProcessEVChamber();
    EXPECT_EQ(std::pair(gotos(0), gotos(1)), std::pair(0, 1));
}

// The steps of a loop may leave the step time as it is.
TEST_F(Chamber, OfAStepInALoopIsAwaitedInEachPass)
{
    bench.positions[1].EVchamber = 0;
    isThere = true;
    for (int pass = 0; pass < 2; ++pass) {
        arrives(0, 4, warm);
        for (int turn = 0; turn < 3; ++turn)
            ProcessEVChamber();
        link::ForceChamberSteps();
        bench.status[0].test_time += 1000;
        bench.status[0].step_time += 1000;
        bench.standsAt(0, 5, warm);
        bench.reports(0, Waiting, 1);
        UpdateStat();
    }
    EXPECT_THAT(asked, ElementsAre("7 to 45.5", "7 to 45.5"));
}

// With hundreds on a board the chamber's next turn tells those that have yet to be told.
TEST_F(Chamber, OfTwoStepsInARowTheSecondIsNotSkipped)
{
    isThere = true;
    for (const int channel : {0, 1})
        arrives(channel, 4, warm);
    for (int pass = 0; pass < 4; ++pass)
        ProcessEVChamber();
    for (const int channel : {0, 1})
        arrives(channel, 5, warm);
    link::ForceChamberSteps();
    EXPECT_EQ(std::pair(gotos(0), gotos(1)), std::pair(1, 1));
}

TEST_F(Chamber, ChannelsAtDifferentStepsGetNoSetPoint)
{
    // In two subroutines steps have the same numbers.
    const test::Step cool = test::Step("EnvChmbr").end("DegreesC", " = ", "25");
    const test::Step damp = test::Step(warm).end("RelHum%", " = ", "50");
    waitsAt(0, 4, warm);
    for (const auto &[step, row] : {std::pair(5, warm), {4, cool}, {4, damp}}) {
        waitsAt(1, step, row);
        ProcessEVChamber();
        EXPECT_EQ(std::tuple(+chamber.StepConflict, +chamber.SubLevelConflict, +chamber.ChamberState),
                  std::tuple(-1, 0, 0));
    }
    EXPECT_THAT(bench.statusTexts, testing::Each("Step conflict at chamber 7"));
    EXPECT_THAT(asked, ElementsAre());

    waitsAt(1, 4, test::Step("EnvChmbr").end("DegreesC", " = ", "45.50"));
    ProcessEVChamber();
    EXPECT_THAT(asked, ElementsAre("7 to 45.5"));
}

// The chamber doesn't get there. So their tests are stopped and go on behind that step, one after the other.
TEST_F(Chamber, OfAStepThatIsLeftWhileItIsOnItsWayLeavesItsSetPointToNoLaterOne)
{
    const test::Step cool = test::Step("EnvChmbr").end("DegreesC", " = ", "25");
    const auto pass = [&](int expectedStage) {
        ProcessEVChamber();
        EXPECT_EQ(chamber.ChamberState, expectedStage);
    };
    for (const int channel : {0, 1})
        waitsAt(channel, 4, warm);
    pass(link::SetPointSent);
    for (const int channel : {0, 1}) {
        bench.reports(channel, Active, 1);
        pass(link::SetPointSent);
        waitsAt(channel, 6, cool);
    }
    pass(link::SetPointSent);
    EXPECT_THAT(asked, ElementsAre("7 to 45.5", "7 to 25"));

    for (const int channel : {0, 1})
        bench.reports(channel, Active, 1);
    pass(link::SetPointDue);
}

// It doesn't get there, so all of them are told to proceed.
TEST_F(Chamber, TakesAllThatItsStepSaysOnceTheTestsWereChangedInTurn)
{
    for (const int channel : {0, 1})
        waitsAt(channel, 4, warm);
    ProcessEVChamber();
    for (const int channel : {0, 1}) {
        bench.reports(channel, Suspended, 0);
        ProcessEVChamber();
        waitsAt(channel, 4, test::Step(warm).end("EVProced", "", ""));
    }
    for (int pass = 0; pass < 3; ++pass)
        ProcessEVChamber();
    EXPECT_EQ(chamber.ChamberState, link::ChannelsReleased);
}

TEST_F(Chamber, IsLookedAtAgainWhenItsBoardIsBackThatWasLostAtTheSetPoint)
{
    isThere = true;
    for (const int channel : {0, 1})
        arrives(channel, 4, warm);
    for (int pass = 0; pass < 2; ++pass)
        ProcessEVChamber();
    ASSERT_EQ(chamber.ChamberState, link::SetPointReached);
    for (const int channel : {0, 1})
        bench.positions[channel].Stat = NoController;
    ProcessEVChamber();
    isThere = false;
    for (const int channel : {0, 1})
        waitsAt(channel, 4, warm);
    ProcessEVChamber();
    EXPECT_EQ(chamber.ChamberState, link::SetPointSent);
}

// Both channels have just been released.
struct ChamberOfTwoBoards : Chamber {
    static constexpr int onSecondBoard = 8;

    ChamberOfTwoBoards() : Chamber(16)
    {
        isThere = true;
        bench.positions[1].EVchamber = 0;
        bench.positions[onSecondBoard].EVchamber = 7;
        for (const int channel : {0, onSecondBoard})
            arrives(channel, 4, warm);
        for (int pass = 0; pass < 3; ++pass)
            ProcessEVChamber();
        EXPECT_EQ(chamber.ChamberState, link::ChannelsReleased);
    }

    // Before it is told to go on. The other channel is then in a long step.
    void losesSecondBoard(const std::function<void(simulator::Channel &)> &doMeanwhile)
    {
        simulator::SimulatedBoard &lost = *bench.simulatedBoards[1];
        lost.setFaults({.silent = true});
        link::ForceChamberSteps();
        bench.reports(0, Active, 1);
        bench.reports(onSecondBoard, NoController, 22);
        ProcessEVChamber();
        lost.with([&](simulator::Board &each) { doMeanwhile(each.channel(0)); });
        lost.setFaults({});
        bench.positions[onSecondBoard].Stat = Available;
        ProcessEVChamber();
        bench.follow(onSecondBoard);
        EXPECT_EQ(bench.positions[onSecondBoard].Stat, Waiting);
        ProcessEVChamber();
    }

    int stepOnSecondBoard() { return bench.simulatedBoards[1]->status(0).Step; }
};

// The chamber's controller is started anew meanwhile.
TEST_F(ChamberOfTwoBoards, LeavesNoChannelBehindWhoseBoardWasLostWhenAllWentOn)
{
    losesSecondBoard([&](simulator::Channel &) { chamber.ChamberState = link::SetPointDue; });
    EXPECT_EQ(stepOnSecondBoard(), 5);
}

TEST_F(ChamberOfTwoBoards, ReleasesNoChannelThatHasComeToTheSameStepAgainMeanwhile)
{
    losesSecondBoard([](simulator::Channel &channel) {
        constexpr int statusAddress = 8;
        records::chInfoType later = channel.status();
        later.test_time += 1000;
        channel.write(statusAddress, platform::bytesOf(later));
    });
    EXPECT_EQ(stepOnSecondBoard(), 4);
    EXPECT_EQ(chamber.ChamberState, link::SetPointDue);
}

// As in a power cut, behind which the chamber is cold.
TEST_F(ChamberOfTwoBoards, GetsItsSetPointAnewWhenNobodyHasGoneOn)
{
    for (const int channel : {0, onSecondBoard})
        bench.reports(channel, NoController, 22);
    link::ForceChamberSteps();
    ProcessEVChamber();
    isThere = false;
    const auto comesBack = [&](int channel) {
        bench.positions[channel].Stat = Available;
        bench.follow(channel);
        ProcessEVChamber();
    };
    const records::VBchInfoType stood = std::exchange(bench.status[onSecondBoard], {}); // its board was reset
    comesBack(0);
    bench.status[onSecondBoard] = stood;
    comesBack(onSecondBoard);
    link::ForceChamberSteps();
    EXPECT_EQ(std::pair(+board.status(0).Step, stepOnSecondBoard()), std::pair(4, 4));
    EXPECT_THAT(asked, ElementsAre("7 to 45.5", "7 to 45.5"));
}

// While the second board is told to go on, the first one is polled, which has.
TEST_F(ChamberOfTwoBoards, GetsNoSetPointFromAnotherStep)
{
    link::ForceEnvChamberStep(0);
    board.with([](simulator::Board &each) { each.channel(0).reset(); });
    link::pauseBoard(1, 0.5);
    ProcessEVChamber();
    EXPECT_THAT(asked, ElementsAre("7 to 45.5"));
}

TEST_F(Chamber, ThatTellsNoHumidityIsNamedOnceToThoseWhoWaitForIt)
{
    const auto damp = [] { return test::Step("EnvChmbr").end("RelHum%", " = ", "50"); };
    const auto timesTold = [&](const test::Step &step, float humidity) {
        const int before = bench.countEvents(1, 44);
        bench.reports(0, Active, 1);
        ProcessEVChamber();
        waitsAt(0, 4, step);
        chamber.ActHum = humidity;
        for (const auto state : {Waiting, Waiting, NoController, Waiting, Waiting, Waiting}) {
            bench.positions[0].Stat = state;
            ProcessEVChamber();
        }
        return bench.countEvents(1, 44) - before;
    };
    bench.positions[1].EVchamber = 0;
    EXPECT_EQ(timesTold(damp(), 20), 0);
    EXPECT_EQ(timesTold(test::Step("EnvChmbr").end("DegreesC", " = ", "25"), -1), 0);
    EXPECT_EQ(timesTold(damp(), -1), 1);
    EXPECT_EQ(timesTold(damp(), -1), 1) << "the next step";
    EXPECT_THAT(bench.messages(2).last().toStdString(), testing::StartsWith("Chamber 7 tells no humidity"));
    bench.settings.Environmental_Chamber = records::AnalogChambers;
    EXPECT_EQ(timesTold(damp(), -1), 0);
    bench.settings.Environmental_Chamber = 3;
    EXPECT_EQ(timesTold(damp().end("EVProced", "", ""), -1), 0);
}

TEST_F(Chamber, TellsWhyItsChannelsGoOnWaiting)
{
    const auto toldAfter = [&](int passes) {
        for (bench.statusTexts.clear(); passes > 0; --passes)
            ProcessEVChamber();
        return bench.statusTexts.value(0);
    };
    waitsAt(0, 4, warm);
    bench.reports(1, Suspended, 0);
    EXPECT_EQ(toldAfter(1), "Chamber 7 waits for channel 2");

    bench.positions[2].EVchamber = bench.positions[3].EVchamber = 8;
    waitsAt(2, 4, warm);
    bench.reports(3, Suspended, 0);
    EXPECT_EQ(toldAfter(1), "Chamber 7 waits for channel 2\nChamber 8 waits for channel 4");
    bench.positions[2].EVchamber = bench.positions[3].EVchamber = 0;

    waitsAt(1, 4, warm);
    EXPECT_EQ(toldAfter(5), "");
    EXPECT_EQ(toldAfter(10), "Chamber 7 does not answer");
    for (const float celsius : {20, 21}) {
        chamber.ReadTime = platform::now();
        chamber.ActTemp = celsius;
        EXPECT_EQ(toldAfter(50), "");
    }
    EXPECT_EQ(toldAfter(50), "Chamber 7 has 21.0 °C and comes no closer to 45.5 °C");
}

TEST_F(Chamber, HasNoReadingWhenItIsSilentForLong)
{
    const auto remains = [&](double seconds) {
        chamber.ReadTime = platform::now() - seconds * second;
        chamber.ActTemp = 60;
        ProcessEVChamber();
        EXPECT_EQ(chamber.ReadTime > 0, chamber.ActTemp > 0);
        return chamber.ActTemp == 60;
    };
    EXPECT_TRUE(remains(60));
    EXPECT_FALSE(remains(91));
    EXPECT_FALSE(remains(-3600)) << "the clock was set back";
}

TEST_F(Chamber, ThePcKeepsTheClocksAndTakesThePointsOfAWaitingChannel)
{
    bench.giveDataFile(0);
    bench.positions[1].EVchamber = 0;
    bench.status[0].step_time = 777;
    arrives(0, 4, warm);
    ProcessEVChamber();
    ProcessEVChamber();
    bench.positionExts[0].EV_FRA_LastReport -= 90 * second;
    ProcessEVChamber();

    const QList<QByteArray> points = bench.storedRecords(0);
    ASSERT_EQ(points.size(), 2);
    const auto stepTicks = [](const QByteArray &record) {
        return double(platform::valueAt<qint64>(record, 21));
    };
    EXPECT_EQ(quint8(points[1][2]), 200);
    EXPECT_NEAR(stepTicks(points[0]), 0, 500) << "it comes at once";
    EXPECT_NEAR(stepTicks(points[1]) - stepTicks(points[0]), 9000, 500);
    EXPECT_EQ(board.with([](simulator::Board &each) { return each.heard(0); }), 3) << "its status, each time";

    bench.positionExts[0].EV_FRA_LastReport -= 30 * second;
    link::ForceEnvChamberStep(0);
    EXPECT_NEAR(double(board.status(0).test_time) - stepTicks(points[1]), 3000, 500) << "before it goes on";
}

// Should the channel be stopped then, its board goes on with its own clocks and numbers.
TEST_F(Chamber, PointIsTakenOnceItsBoardHasTheClocks)
{
    bench.giveDataFile(0);
    bench.positions[1].EVchamber = 0;
    arrives(0, 4, warm);
    ProcessEVChamber();
    ProcessEVChamber();
    const auto before = std::tuple(+bench.status[0].Rec_Number, +bench.status[0].test_time);
    bench.positionExts[0].EV_FRA_LastReport -= 90 * second;
    board.setFaults({.silent = true});
    ProcessEVChamber();
    EXPECT_EQ(bench.storedRecords(0).size(), 1);
    EXPECT_EQ(std::tuple(+bench.status[0].Rec_Number, +bench.status[0].test_time), before);
    board.setFaults({});
    link::SendChannelCommand120(0, 0); // it is heard again
    ProcessEVChamber();
    EXPECT_EQ(bench.storedRecords(0).size(), 2);
    EXPECT_EQ(bench.status[0].Rec_Number, std::get<0>(before) + 1);
}

TEST_F(Chamber, PointIsTakenOnceWhenOnlyTheAnswersOfItsBoardAreLost)
{
    reportWithoutAnswer();
    const auto before = std::tuple(+bench.status[0].Rec_Number, +bench.status[0].test_time);
    for (int pass = 0; pass < 3; ++pass)
        ProcessEVChamber();
    EXPECT_EQ(bench.storedRecords(0).size(), 2);
    EXPECT_EQ(bench.status[0].Rec_Number, std::get<0>(before) + 1);
    EXPECT_NEAR(double(bench.status[0].test_time - std::get<1>(before)), 9000, 500);
}

TEST_F(Chamber, PointWithoutAnAnswerIsTakenBeforeThatOfAStop)
{
    reportWithoutAnswer();
    ChStopDLL(0, records::wordTrue, 0);
    ASSERT_TRUE(link::fetchDataPoints(0));
    std::vector<std::pair<int, int>> points;
    for (const QByteArray &each : bench.storedRecords(0)) {
        const auto record = platform::valueAt<records::chInfoType>(each);
        points.emplace_back(record.Rec_Number - bench.status[0].Rec_Number, record.RF2);
    }
    EXPECT_THAT(points, ElementsAre(std::pair(-2, 200), std::pair(-1, 200), std::pair(0, 192)));
}

TEST_F(Chamber, OneOfItsOwnStopsWithItsChannelUnlessItWasJustSet)
{
    bench.settings.Environmental_Chamber = 62;
    neighbours::devices().shutDownChamber = [](int number) { asked << QString::number(number); };
    for (const int channel : {0, 1, 2})
        bench.reports(channel, Active, 30);
    bench.reports(3, Active, 29);
    bench.chambers[1].ChamberSetTime = platform::now() - 60 * second;
    bench.chambers[2].ChamberSetTime = platform::now();
    UpdateStat();
    EXPECT_THAT(asked, ElementsAre("1", "4"));
}

TEST_F(Chamber, OfItsOwnIsWaitedForAnewOnceItHasStopped)
{
    bench.settings.Environmental_Chamber = 62;
    bench.positions[0].EVchamber = 1;
    isThere = true;
    arrives(0, 4, warm);
    for (int pass = 0; pass < 3; ++pass)
        ProcessEVChamber();
    bench.chambers[1].ChamberSetTime = platform::now() - 60 * second;
    bench.reports(0, Suspended, 30);
    UpdateStat();
    arrives(0, 4, warm);
    ProcessEVChamber();
    link::ForceChamberSteps();
    EXPECT_EQ(gotos(0), 0);
    EXPECT_THAT(asked, ElementsAre("1 to 45.5", "1 to 45.5"));
}

TEST_F(Chamber, AnAnalyzerStepIsQueuedOnceOrElseSkipped)
{
    bench.standsAt(2, 0, test::Step("  FRA   ", "", " Sweep "));
    bench.reports(2, Active, 26);
    UpdateStat();
    UpdateStat();
    EXPECT_EQ(gotos(2), 1) << "without an analyzer";
    bench.reports(2, Active, 1);
    UpdateStat();

    neighbours::instruments().MaxFRA = [] { return 1; };
    neighbours::instruments().FRATestChanStat = [](int) { return 1; };
    neighbours::instruments().FRAAddToQueue = [](int, const QString &name) { asked << name; };
    bench.reports(2, Active, 26);
    UpdateStat();
    UpdateStat();
    EXPECT_EQ(bench.positions[2].Stat, EDA);
    EXPECT_THAT(asked, ElementsAre("Sweep"));
    EXPECT_EQ(gotos(2), 1);

    neighbours::instruments().FRATestChanStat = [](int) { return 4; };
    UpdateStat();
    EXPECT_EQ(gotos(2), 2) << "it has left the queue";
}

} // namespace
