#include "engine/library/tests/onechannel.h"
#include "platform/files/files.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/vocabulary.h"
#include "testing/fulldisk.h"

// Tests that call subroutines.
using namespace test;
using enum records::ChannelState;

namespace {

class Call : public OneChannel
{
protected:
    // "C1 R0 C2 D1", of which C2 is called and waits for HoldStarts(0), as if many channels were loaded
    // before this one. However busy the machine is, the starts are held before the first of these steps.
    void startAndHoldCall()
    {
        putProcedure(procedureFile("Inner.000"), "", {timed(charge("2"), "0:0:20", "002"), endStep()});
        start({rest().end("StepTime", " = ", "99:0:0", "002"), timed(charge("1"), "0:0:20", "003"),
               timed(rest(), "0:0:20", "004"), call("Inner", "005"), timed(discharge("1"), "0:0:20", "006"),
               endStep()},
              {channel});
        ASSERT_TRUE(reaches(channel, Active));
        engine->HoldStarts(1);
        engine->ChForceStepDLL(channel);
        ASSERT_TRUE(reaches(channel, Start));
    }

    // As soon as the channel is in this mode.
    void cutOffOnce(int mode)
    {
        simulatedBoards.front()->once(
            [mode](simulator::Board &each) {
                return (each.channel(channel).status().RF1 & records::modeCodeMask) == mode;
            },
            [](simulator::Board &each) { each.faults.silent = true; });
    }

    void waitInCallForBoard()
    {
        ASSERT_NO_FATAL_FAILURE(startAndHoldCall());
        cutOffOnce(0);
        engine->HoldStarts(0);
        ASSERT_TRUE(eventually([&] { return !user.seen().isEmpty(); }));
    }

    // "R0 D1", between which the called procedure rests for days.
    void startAndRestInCall()
    {
        putProcedure(procedureFile("Inner.000"), "",
                     {rest().end("StepTime", " = ", "99:0:0", "002"), endStep()});
        start({timed(rest(), "0:0:5", "002"), call("Inner", "003"), timed(discharge("1"), "0:0:20", "004"),
               endStep()},
              {channel});
        ASSERT_TRUE(
            eventually([&] { return positions[channel].SubLvl == 1 && positions[channel].Stat == Active; }));
    }
};

TEST_F(Call, NestedSubroutinesReturnToTheirCallers)
{
    putProcedure(procedureFile("Inner.000"), "Inner", {timed(discharge("3"), "0:0:20", "002"), endStep()});
    putProcedure(procedureFile("Outer.000"), "Outer",
                 {timed(charge("2"), "0:0:20", "002"), call("Inner", "003"),
                  timed(charge("4"), "0:0:20", "004"), endStep()});
    start({timed(rest(), "0:0:5", "002"), Step("  Do 1  "), call("Outer", "004"), loop("2", "005"),
           timed(discharge("1"), "0:0:20", "006"), endStep()},
          {channel});
    platform::setField(positions[channel].datestart, u"1/2/2020");

    const auto points = pointsAtEnd();
    expectOneTest(points);
    EXPECT_EQ(history(points), "R0 C2 D3 C4 C2 D3 C4 D1");
    EXPECT_EQ(positions[channel].SubLvl, 0);
    EXPECT_EQ(platform::trimmedText(positions[channel].ProcComment), "From start to record");
    EXPECT_EQ(platform::trimmedText(positions[channel].datestart), "1/2/2020");
}

TEST_F(Call, AHalfCycleGoesOnInASubroutineAndBehindIt)
{
    constexpr int byHalfCycleAmpHours = 138;
    const auto chargeTo = [](const char *ampHours, const char *next) {
        return charge("2").end(" HC AHr ", ">= ", ampHours, next).end("StepTime", " = ", "0:10:0", next);
    };
    putProcedure(procedureFile("Inner.000"), "", {chargeTo("0.03", "002"), endStep()});
    start({timed(charge("2"), "0:0:36", "002"), call("Inner", "003"), chargeTo("0.04", "004"), endStep()},
          {channel});
    int ends = 0;
    for (const formats::TTimeData &point : pointsAtEnd()) {
        if (point.EndCode == byHalfCycleAmpHours) {
            EXPECT_NEAR(point.Capacity, 0.01, 1e-4) << point.HCCapacity;
            ++ends;
        }
    }
    EXPECT_EQ(ends, 2);
}

TEST_F(Call, ADischargeBehindACalledChargeBeginsAHalfCycleOfItsOwn)
{
    putProcedure(procedureFile("Inner.000"), "", {timed(charge("2"), "0:0:36", "002"), endStep()});
    const auto dischargeUntil = [](const char *kind, const char *operation, const char *value) {
        return discharge("2").end(kind, operation, value, "004").end("StepTime", " = ", "0:10:0", "004");
    };
    const Step begin = timed(rest(), "0:0:5", "002");
    const Step toCapacity = dischargeUntil(" HC AHr ", ">= ", "0.01"); // 0.02 Ah are charged
    const Step toShare = dischargeUntil("LHC Ahr ", ">* ", "0.5");
    const std::tuple<std::vector<Step>, int, int> cases[] = {
        {{begin, call("Inner", "003"), toCapacity, endStep()}, 138, 1},
        {{begin, call("Inner", "003"), toShare, endStep()}, 144, 1},
        {{begin, Step("  Do 1  "), toCapacity, call("Inner", "005"), loop("3", "006"), endStep()}, 138, 3}};
    for (int number = 0; const auto &[steps, code, count] : cases) {
        putProcedure(procedureFile("Road.000"), "", steps);
        positions[channel].Stat = Selected;
        records::TStartTestParams params = dialog();
        platform::setField(params.TName, QString("Cell%1").arg(++number));
        submit(params);
        ASSERT_TRUE(reaches(channel, Completed));
        int ends = 0;
        for (const auto &point : pointsIn(sysPath + QString("\\Active\\Cell%1.002").arg(number))) {
            if (point.EndCode != code)
                continue;
            EXPECT_NEAR(std::abs(point.Capacity), 0.01, 1e-4) << number << ", " << ends;
            ++ends;
        }
        EXPECT_EQ(ends, count) << number;
        engine->ResetChan(channel);
    }
}

TEST_F(Call, ASubroutineThatWasChangedStillReturnsToItsCaller)
{
    putProcedure(
        procedureFile("Inner.000"), "",
        {timed(charge("2"), "0:0:5", "002"), rest().end("StepTime", " = ", "99:0:0", "003"), endStep()});
    start({timed(rest(), "0:0:5", "002"), call("Inner", "003"), timed(discharge("1"), "0:0:20", "004"),
           endStep()},
          {channel});
    ASSERT_TRUE(eventually([&] {
        return positions[channel].SubLvl == 1 && positions[channel].Stat == Active
               && status[channel].Step == 1;
    }));
    suspend();
    putProcedure(
        procedureFile("Inner.000"), "",
        {timed(charge("2"), "0:0:5", "002"), rest().end("StepTime", ">= ", "0:0:1", "003"), endStep()});
    records::TStartTestParams params = dialog();
    params.StartOption = records::StartKind::SuspendModifyResume;
    params.subChNr = channel;
    platform::setField(params.subName, u"Inner.000");
    submit(params);
    EXPECT_EQ(history(pointsAtEnd()), "R0 C2 R0 D1");
}

TEST_F(Call, ACallerThatWasChangedGoesOnAsItWasStarted)
{
    ASSERT_NO_FATAL_FAILURE(startAndRestInCall());
    putProcedure(procedureFile("Road.000"), "",
                 {timed(charge("4"), "0:0:5", "002"), timed(charge("4"), "0:0:5", "003"),
                  timed(charge("4"), "0:0:5", "004"), endStep()});
    engine->ChForceStepDLL(channel);
    EXPECT_EQ(history(pointsAtEnd()), "R0 D1");
}

// Its values can be edited for it, and the later calls get them too.
TEST_F(Call, AJumpWithinASubroutineStillReturnsToItsCaller)
{
    putProcedure(procedureFile("Inner.000"), "", {rest().end("StepTime", " = ", "99:0:0", "002"), endStep()});
    start({Step("  Do 1  "), call("Inner", "003"), timed(discharge("1"), "0:0:20", "004"), loop("2", "005"),
           endStep()},
          {channel});
    ASSERT_TRUE(
        eventually([&] { return positions[channel].SubLvl == 1 && positions[channel].Stat == Active; }));
    putFile(sysPath + "\\Active\\TestPro\\JumpStart.9999",
            contentOf(procedureFile("Inner.000")).replace("99:0:0", "0:0:20"));
    advancedStart = {
        .AdvStart = records::wordTrue, .AdvChannel = channel, .Step = 1, .JumpStart = records::wordTrue};
    records::TStartTestParams jump = dialog();
    platform::setField(jump.PName, u"Inner.000");
    submit(jump);
    EXPECT_EQ(history(pointsAtEnd()), "R0 D1 R0 D1");
}

// A late reply has passed for the answer to its start.
TEST_F(Call, ASubroutineWhoseStartGetsLostIsStartedAgain)
{
    ASSERT_NO_FATAL_FAILURE(startAndHoldCall());
    simulatedBoards.front()->setFaults({.lostStarts = 1});
    engine->HoldStarts(0);
    EXPECT_EQ(history(pointsAtEnd()), "C1 R0 C2 D1");
}

TEST_F(Call, AProgramThatEndsBeforeAProcedureBeginsSkipsNoActionOfItsFirstStep)
{
    const auto countsIn = [](const char *variable, Step step) {
        const QString action = QString("atStart:%1=%1+1").arg(variable);
        return step.report(" SetVar ", action.toLatin1());
    };
    simulator::SimulatedBoard &board = *simulatedBoards.front();
    const auto restartWhileItStarts = [&] {
        ASSERT_TRUE(reaches(channel, Starting));
        restart();
        board.setFaults({});
        ASSERT_TRUE(reaches(channel, Active));
    };
    putProcedure(procedureFile("Inner.000"), "",
                 {countsIn("VAR2", timed(charge("2"), "0:0:20", "002")), endStep()});
    board.setFaults({.lostStarts = 1000});
    start({countsIn("VAR1", rest().end("StepTime", " = ", "99:0:0", "002")), call("Inner", "003"), endStep()},
          {channel});
    restartWhileItStarts();
    processEventsFor(std::chrono::milliseconds(300));
    board.setFaults({.lostStarts = 1000});
    engine->ChForceStepDLL(channel);
    restartWhileItStarts();
    pointsAtEnd();
    EXPECT_EQ(std::pair(positionExts[channel].VarF[0], positionExts[channel].VarF[1]), std::pair(1.0f, 1.0f));
}

TEST_F(Call, ACallThatTheChannelCannotRunWaitsForItsCorrectionAndTheResume)
{
    const auto putInner = [](const char *amperes) {
        putProcedure(procedureFile("Inner.000"), "", {timed(charge(amperes), "0:0:20", "002"), endStep()});
    };
    putInner("99");
    start({timed(charge("1"), "0:0:20", "002"), timed(rest(), "0:0:5", "003"), call("Inner", "004"),
           timed(discharge("1"), "0:0:20", "005"), endStep()},
          {channel});
    ASSERT_TRUE(eventually([&] { return !user.seen().isEmpty(); }));
    ASSERT_EQ(positions[channel].Stat, Suspended) << user.seen().join(u'\n').toStdString();

    putInner("2");
    engine->ResumePosDLL(channel, 0);
    EXPECT_EQ(history(pointsAtEnd()), "C1 R0 C2 D1");
}

TEST_F(Call, ACallGoesOnWhenItsBoardIsBackInReach)
{
    waitInCallForBoard();
    simulatedBoards.front()->setFaults({});
    const auto points = pointsAtEnd();
    expectOneTest(points);
    EXPECT_EQ(history(points), "C1 R0 C2 D1");
}

// The data point of the stop waits on the board, and belongs before the called procedure.
TEST_F(Call, ACallWhoseBoardFallsSilentBehindTheStopLosesNoStep)
{
    putProcedure(procedureFile("Inner.000"), "",
                 {timed(charge("2"), "0:0:20", "002"), timed(charge("3"), "0:0:20", "003"), endStep()});
    start({rest().end("StepTime", " = ", "99:0:0", "002"), timed(charge("1"), "0:0:20", "003"),
           call("Inner", "004"), timed(discharge("1"), "0:0:20", "005"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Active));
    constexpr int suspended = 30;
    cutOffOnce(suspended);
    engine->ChForceStepDLL(channel);
    ASSERT_TRUE(eventually([&] { return positions[channel].SubLvl == 1; }));
    processEventsFor(std::chrono::seconds(1));
    simulatedBoards.front()->setFaults({});
    const auto points = pointsAtEnd();
    expectOneTest(points);
    EXPECT_EQ(history(points), "C1 C2 C3 D1");
}

TEST_F(Call, ACallThatWaitsForItsBoardOutlastsTheProgram)
{
    waitInCallForBoard();
    engine->StorePosXX(-1); // as many commands do
    simulatedBoards.front()->setFaults({});
    restart();
    EXPECT_EQ(history(pointsAtEnd()), "C1 R0 C2 D1");
}

TEST_F(Call, ACallThatWasStoppedWhileItWaitedIsLoadedAfterTheResume)
{
    waitInCallForBoard();
    engine->ChStopDLL(channel, records::wordTrue, 0);
    engine->StorePosXX(-1);
    simulatedBoards.front()->setFaults({});
    restart();
    ASSERT_TRUE(reaches(channel, Suspended));
    engine->ResumePosDLL(channel, 0);
    EXPECT_EQ(history(pointsAtEnd()), "C1 R0 C2 D1");
}

TEST_F(Call, ACallWhoseBoardIsLostBeforeItsTurnWaitsForTheBoard)
{
    startAndHoldCall();
    simulatedBoards.front()->setFaults({.silent = true});
    ASSERT_TRUE(eventually([&] { return countEvents(1, 31) == 1; }));
    engine->HoldStarts(0);
    processEventsFor(std::chrono::milliseconds(500));
    simulatedBoards.front()->setFaults({});
    EXPECT_EQ(history(pointsAtEnd()), "C1 R0 C2 D1");
}

TEST_F(Call, ACallThatWasStoppedOutlastsTheLossOfItsBoard)
{
    startAndHoldCall();
    engine->ChStopDLL(channel, records::wordTrue, 0);
    engine->HoldStarts(0);
    ASSERT_TRUE(reaches(channel, Suspended));
    simulatedBoards.front()->setFaults({.silent = true});
    ASSERT_TRUE(eventually([&] { return countEvents(1, 31) == 1; }));
    simulatedBoards.front()->setFaults({});
    ASSERT_TRUE(eventually([&] { return countEvents(1, 32) == 1; }));
    engine->ResumePosDLL(channel, 0);
    EXPECT_EQ(history(pointsAtEnd()), "C1 R0 C2 D1");
}

TEST_F(Call, AReturnNeedsNoFileOfItsCaller)
{
    ASSERT_NO_FATAL_FAILURE(startAndRestInCall());
    must(platform::removeFile(procedureFile("Road.000")));
    engine->ChForceStepDLL(channel);
    EXPECT_EQ(history(pointsAtEnd()), "R0 D1");
    EXPECT_EQ(platform::trimmedText(positions[channel].ProcComment), "From start to record");
}

// One that somebody edits or deletes while the test runs, and again between two calls.
TEST_F(Call, ASubroutineIsCalledAsItWasWhenTheTestWasStarted)
{
    const auto putInner = [](const char *amperes) {
        putProcedure(procedureFile("Inner.000"), "", {timed(charge(amperes), "0:0:20", "002"), endStep()});
    };
    putInner("2");
    start({rest().end("StepTime", " = ", "99:0:0", "002"), Step("  Do 1  "), call("Inner", "004"),
           timed(rest(), "0:0:5", "005"), loop("2", "006"), timed(discharge("1"), "0:0:20", "007"),
           endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Active));
    putInner("3");
    engine->ChForceStepDLL(channel);
    ASSERT_TRUE(eventually([&] { return positions[channel].SubLvl == 1; }));
    must(platform::removeFile(procedureFile("Inner.000")));
    EXPECT_EQ(history(pointsAtEnd()), "C2 R0 C2 R0 D1");
    engine->ResetChan(channel);
    EXPECT_EQ(platform::findFiles(sysPath + "\\Active\\TestPro", "*"), QStringList());
}

TEST_F(Call, ACallAndAReturnThatFindTheDiskFullWaitForIt)
{
    const Step wait = rest().end("StepTime", " = ", "99:0:0", "002");
    putProcedure(procedureFile("Inner.000"), "", {wait, timed(charge("2"), "0:0:20", "003"), endStep()});
    start({wait, call("Inner", "003"), timed(discharge("1"), "0:0:20", "004"), endStep()}, {channel});
    for (const int level : {0, 1}) {
        ASSERT_TRUE(eventually(
            [&] { return positions[channel].Stat == Active && positions[channel].SubLvl == level; }));
        constexpr int positionsOfTwoChannels = 5102;
        const FullDisk full(positionsOfTwoChannels);
        engine->ChForceStepDLL(channel);
        ASSERT_TRUE(eventually([&] {
            return user.seen().filter("waits, because its next procedure could not").size() == level + 1;
        }));
    }
    const auto points = pointsAtEnd();
    expectOneTest(points);
    EXPECT_EQ(history(points), "C2 D1");
}

TEST_F(Call, ACallWaitsForADataFileThatIsAwayAndFillsNoLogMeanwhile)
{
    ASSERT_NO_FATAL_FAILURE(startAndHoldCall());
    const auto attempts = [&] {
        constexpr quint8 stopCommand = 32;
        return simulatedBoards.front()->with(
            [](simulator::Board &board) { return board.heard(stopCommand + channel); });
    };
    const QString away = sysPath + "\\Cell.002";
    must(platform::moveFile(dataFile(channel), away));
    const int before = attempts();
    engine->HoldStarts(0);
    ASSERT_TRUE(eventually([&] { return attempts() >= before + 2; }));
    EXPECT_EQ(countEvents(0, 72), 1);
    must(platform::moveFile(away, dataFile(channel)));
    EXPECT_EQ(history(pointsAtEnd()), "C1 R0 C2 D1");
}

TEST_F(Call, AStopThatComesWhileTheNextProcedureCannotBePreparedHolds)
{
    ASSERT_NO_FATAL_FAILURE(startAndHoldCall());
    static std::function<void()> redrawn;
    redrawn = [this, wasStopped = false]() mutable {
        if (positions[channel].Stat == Starting && !std::exchange(wasStopped, true))
            engine->SafetyChStopDLL(channel, 1);
    };
    engine->SetUpdateMsGrdCallBack([](qint32) { redrawn(); });
    {
        constexpr int positionsOfTwoChannels = 5102;
        const FullDisk full(positionsOfTwoChannels);
        engine->HoldStarts(0);
        ASSERT_TRUE(eventually([&] { return !user.seen().filter("waits, because").isEmpty(); }));
    }
    ASSERT_TRUE(eventually([&] { return positions[channel].Stat != Start; }));
    ASSERT_TRUE(reaches(channel, Suspended));
    EXPECT_EQ(history(pointsOf(channel)), "C1 R0");
    engine->ResumePosDLL(channel, 0);
    EXPECT_EQ(history(pointsAtEnd()), "C1 R0 C2 D1");
}

TEST_F(Call, ABoardsResetBeforeACallIsLoadedLosesNoCaller)
{
    putFile(rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    startAndHoldCall();
    simulatedBoards.front()->with([](simulator::Board &board) { board.reset(); });
    ASSERT_TRUE(eventually([&] { return countEvents(1, 1) == 1 && downloadBoard == -1; }));
    engine->HoldStarts(0);
    EXPECT_EQ(history(pointsAtEnd()), "C1 R0 C2 D1");
}

// A laboratory's own library may let the main timer run inside a poll, and its work has to poll too.
TEST(Procedures, AreLoadedBetweenThePolls)
{
    Tester tester;
    tester.addBoard(Bench::Transport::Udp, 200).waitForTester();
    tester.switchOn();
    const auto usualWork = tester.onMainTimer;
    static constinit engine::EngineLibrary *ticking = nullptr;
    tester.engine->SetInsertQuickViewDataCallBack([](qint32) {
        if (ticking) {
            ticking->UpdateStat();
            ticking->NewSentStartMsg();
        }
    });
    const auto pollWithTicks = [&] {
        ticking = tester.engine.get();
        for (int polls = 0; polls < 10; ++polls)
            tester.engine->PollTester(0, 0, 4);
        ticking = nullptr;
    };
    putProcedure(Tester::procedureFile("Inner.000"), "", {timed(charge("2"), "0:0:20", "002"), endStep()});
    putProcedure(Tester::procedureFile("Road.000"), "",
                 {timed(rest(), "0:5:0", "002"), call("Inner", "003"), timed(discharge("1"), "0:0:20", "004"),
                  endStep()});
    tester.positions[0].Stat = Selected;
    const records::TStartTestParams params = Tester::dialog();
    tester.engine->StartTestDLL(&params);
    pollWithTicks();
    EXPECT_EQ(tester.positions[0].Stat, Start);

    tester.onMainTimer = usualWork;
    ASSERT_TRUE(tester.reaches(0, Active));
    tester.onMainTimer = nullptr;
    ASSERT_TRUE(eventually([&] {
        tester.engine->PollTester(0, 0, 4);
        return records::modeOf(tester.status[0]) == records::Mode::NeedsPc;
    }));
    pollWithTicks();
    EXPECT_EQ(tester.positions[0].Stat, Active);

    tester.onMainTimer = usualWork;
    ASSERT_TRUE(tester.reaches(0, Completed));
    EXPECT_EQ(history(Tester::pointsOf(0)), "R0 C2 D1");
}

} // namespace
