#include "engine/library/tests/onechannel.h"
#include "platform/files/files.h"
#include "records/channel.h"
#include "records/devices/chambermode.h"
#include "records/position.h"
#include "records/screens.h"
#include "records/vocabulary.h"
#include "testing/bench/waveform.h"
#include "testing/fulldisk.h"

// Tests that leave the straight road: they repeat, stop, change, jump and follow one another.
using namespace test;
using enum records::ChannelState;
using formats::TTimeData;
using testing::ElementsAre;

namespace {

class Journey : public OneChannel
{
protected:
    // In a rest that would last for days.
    void startAndRest(const std::vector<Step> &behind = {endStep()})
    {
        std::vector steps{timed(charge("1"), "0:0:30", "002"),
                          rest().end("StepTime", " = ", "99:0:0", "003")};
        steps.insert(steps.end(), behind.begin(), behind.end());
        start(steps, {channel});
        ASSERT_TRUE(
            eventually([&] { return positions[channel].Stat == Active && status[channel].Step == 1; }));
    }

    void startRegime(const QByteArray &lines, QStringView testName = u"Cell", int onChannel = channel)
    {
        putFile(procedureFile("RegimeFiles\\Life.QRF"), lines);
        records::TStartTestParams params = dialog();
        platform::setField(params.RegimeName, u"Life.QRF");
        platform::setField(params.TName, testName);
        positions[onChannel].Stat = Selected;
        submit(params);
    }

    // As the screens and the remote clients give it.
    double ampHours()
    {
        constexpr int capacityText = 6;
        records::IntermediateScreenRecord screen{};
        engine->GetIntermediateScreenStrings(channel, &screen, records::wordTrue, 0, 0);
        return platform::trimmedText(screen.Texts[capacityText]).toDouble();
    }

    static QString archived(const QString &name) { return sysPath + "\\Archive\\" + name; }
};

TEST_F(Journey, LoopsCountTheirCycles)
{
    start({timed(rest(), "0:0:5", "002"), Step("  Do 1  "), Step("AdvCycle"),
           charge("4")
               .limit("Voltage ", "4.2")
               .end("Voltage ", ">= ", "3.82", "005")
               .report("Voltage ", "0.01"),
           timed(discharge("2"), "0:1:0", "006"), loop("3", "007"), endStep()},
          {channel});
    const auto points = pointsAtEnd();
    expectNoGaps(points);
    EXPECT_EQ(history(points), "R0 C4 D2 C4 D2 C4 D2");
    EXPECT_EQ(points.back().CycleNumProc, 3);
}

TEST_F(Journey, ANumberOfCyclesEndsTheTest)
{
    putProcedure(procedureFile("Road.000"), "",
                 {timed(rest(), "0:0:5", "002"), Step("  Do 1  "), Step("AdvCycle"),
                  timed(discharge("2"), "0:0:5", "005"), loop("100", "006"),
                  timed(charge("1"), "0:0:5", "007"), endStep()});
    positions[channel].Stat = Selected;
    records::TStartTestParams params = dialog();
    params.TotCycles = 3;
    submit(params);
    EXPECT_EQ(history(pointsAtEnd()), "R0 D2 D2 D2");
}

TEST_F(Journey, ASuspendedTestGoesOnWhereItStood)
{
    start({charge("1").end("StepTime", " = ", "0:5:0").report("StepTime", "0:0:10"), endStep()}, {channel});
    ASSERT_TRUE(reaches(channel, Active));
    suspend();
    engine->ResumePosDLL(channel, 0);

    const auto points = pointsAtEnd();
    expectOneTest(points);
    EXPECT_EQ(std::ranges::count(points, Stopped, &TTimeData::EndCode), 1);
    const auto end = std::ranges::find(points, ByStepTime, &TTimeData::EndCode);
    ASSERT_NE(end, points.end());
    EXPECT_NEAR(end->TestTime, 300, 0.02);
    EXPECT_NEAR(end->Capacity, 300.0 / 3600, 1e-4);
    EXPECT_EQ(countEvents(7, 3), 1);
}

TEST_F(Journey, AStartThatACrashInterruptedGoesOnWithItsOwnData)
{
    settings.Initialization_Screen = 5;
    platform::setField(initial5Data.LotNo, u"Own lot");
    putProcedure(procedureFile("Road.000"), "", {timed(charge("2"), "0:0:5", "002"), endStep()});
    positions[channel].Stat = Selected;
    const records::TStartTestParams params = dialog();
    engine->StartTestDLL(&params);
    ASSERT_EQ(positions[channel].Stat, Start);
    restart();
    platform::setField(initial5Data.LotNo, u"Another lot"); // for the next one
    EXPECT_EQ(history(pointsAtEnd()), "C2");
    EXPECT_TRUE(contentOf(dataFile(channel)).contains("Own lot"));
}

TEST_F(Journey, AResumeLeavesAPauseStep)
{
    start({timed(rest(), "0:2:0", "002"), Step(" Pause  "), timed(charge("2"), "0:0:5", "004"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Suspended));
    engine->ResumePosDLL(channel, records::wordTrue);
    EXPECT_EQ(history(pointsAtEnd()), "R0 C2");
}

TEST_F(Journey, AJumpOutOfAPauseThatIsStoppedWhileItLoadsSkipsNoStep)
{
    start({timed(rest(), "0:0:20", "002"), Step(" Pause  "), timed(charge("1"), "0:2:0", "004"),
           timed(charge("2"), "0:2:0", "005"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Suspended));
    putFile(sysPath + "\\Active\\TestPro\\JumpStart.9999", contentOf(procedureFile("Road.000")));
    advancedStart = {
        .AdvStart = records::wordTrue, .AdvChannel = channel, .Step = 3, .JumpStart = records::wordTrue};
    submit(dialog());
    ASSERT_EQ(positions[channel].Stat, Starting) << "its load was not to be over yet";
    suspend();
    ASSERT_TRUE(eventually([this] { return !startPending && status[channel].Step == 2; }));
    engine->ResumePosDLL(channel, 0);
    EXPECT_EQ(history(pointsAtEnd()), "R0 C1 C2");
}

TEST_F(Journey, AResumeAsksAPausedChannelNotInVainWhetherItRuns)
{
    constexpr int pollCommand = 255;
    const auto polls = [this] {
        return simulatedBoards.front()->with(
            [](simulator::Board &board) { return board.heard(pollCommand); });
    };
    start({timed(rest(), "0:2:0", "002"), Step(" Pause  "), timed(charge("2"), "0:0:5", "004"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Suspended));
    const int before = polls();
    engine->ResumePosDLL(channel, 0);
    EXPECT_LT(polls() - before, 50);
    EXPECT_EQ(history(pointsAtEnd()), "R0 C2");
}

TEST_F(Journey, EachOfTwoPausesAtTheBeginningWaitsForItsResume)
{
    start({Step(" Pause  "), Step(" Pause  "), timed(charge("2"), "0:0:5", "004"), endStep()}, {channel});
    for (const int step : {0, 1}) {
        ASSERT_TRUE(eventually([&] { return positions[channel].Stat == Suspended; })) << step;
        EXPECT_EQ(status[channel].Step, step);
        engine->ResumePosDLL(channel, 0);
    }
    EXPECT_EQ(history(pointsAtEnd()), "C2");
}

TEST_F(Journey, AForcedStepWhoseAnswerIsLostIsTheOnlyOneThatEnds)
{
    start({timed(rest(), "0:5:0", "002"), timed(charge("0.1"), "0:5:0", "003"),
           timed(charge("0.2"), "0:5:0", "004"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Active));
    simulator::SimulatedBoard &board = *simulatedBoards.front();
    for (const auto &[faults, step] :
         {std::pair(simulator::Faults{.lostReplies = 1}, 1), {simulator::Faults{.lostRequests = 1}, 2}}) {
        board.setFaults(faults);
        engine->ChForceStepDLL(channel);
        ASSERT_TRUE(eventually([&] { return status[channel].Step == step; }));
        EXPECT_EQ(board.status(channel).Step, step);
    }
}

// By its last status it would still wait for its chamber.
TEST_F(Journey, AForcedChamberStepDoesNotBeginAgain)
{
    start({timed(rest(), "0:5:0", "002"), Step("EnvChmbr").end("DegreesC", " = ", "25", "003"),
           timed(charge("0.1"), "0:5:0", "004"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Active));
    const auto usualWork = std::exchange(onMainTimer, nullptr);
    ASSERT_TRUE(eventually([&] {
        engine->PollTester(0, 0, 4);
        return records::modeOf(status[channel]) == records::Mode::WaitingForChamber;
    }));
    engine->ChForceStepDLL(channel);
    engine->UpdateStat();
    EXPECT_TRUE(eventually([&] { return simulatedBoards.front()->status(channel).Step == 2; }));
    onMainTimer = usualWork;
    EXPECT_EQ(history(pointsAtEnd()), "R0 C0.1");
}

TEST_F(Journey, ASuspendedTestTakesAChangedProcedure)
{
    startAndRest();
    suspend();
    putProcedure(procedureFile("Road.000"), "Changed",
                 {timed(charge("1"), "0:0:30", "002"), rest().end("StepTime", ">= ", "0:0:1", "003"),
                  timed(discharge("3"), "0:0:20", "004"), endStep()});
    records::TStartTestParams params = dialog();
    params.StartOption = records::StartKind::SuspendModifyResume;
    params.subChNr = channel;
    submit(params);

    const auto points = pointsAtEnd();
    expectOneTest(points);
    EXPECT_EQ(history(points), "C1 R0 D3");
    EXPECT_EQ(countEvents(1, 525), 1);
}

// In the second of three passes.
TEST_F(Journey, ASuspendedTestTakesAChangedLoopCount)
{
    const auto cycling = [](const char *passes) {
        return std::vector{Step("  Do 1  "), timed(charge("2"), "0:0:40", "003"),
                           timed(discharge("2"), "0:0:40", "004"), loop(passes, "005"), endStep()};
    };
    for (const auto &[passes, history] : {std::pair("5", "C2 D2 C2 D2 C2 D2 C2 D2 C2 D2"),
                                          {"3", "C2 D2 C2 D2 C2 D2"},
                                          {"1", "C2 D2 C2 D2"}}) {
        putProcedure(procedureFile("Road.000"), "", cycling("3"));
        records::TStartTestParams params = dialog();
        platform::setField(params.TName, QString("Cell") + passes);
        positions[channel].Stat = Selected;
        submit(params);
        ASSERT_TRUE(eventually([&] { return status[channel].loopcount[0] == 2; }));
        suspend();
        putProcedure(procedureFile("Road.000"), "Changed", cycling(passes));
        params.StartOption = records::StartKind::SuspendModifyResume;
        params.subChNr = channel;
        submit(params);
        ASSERT_TRUE(reaches(channel, Completed));
        EXPECT_EQ(test::history(pointsIn(sysPath + "\\Active\\Cell" + passes + ".002")), history) << passes;
        engine->ResetChan(channel);
    }
}

TEST_F(Journey, ACorrectedTemperatureReachesTheChamberThatATestWaitsFor)
{
    constexpr int isSent = 1; // ChamberState
    settings.Environmental_Chamber = records::AnalogChambers;
    const auto warm = [](const char *celsius) {
        return std::vector{Step("EnvChmbr").end("DegreesC", " = ", celsius, "002"),
                           timed(charge("1"), "9:0:0", "003"), endStep()};
    };
    const auto goOnWith = [&](const std::vector<Step> &steps) {
        positions[channel].EVchamber = 1;
        chambers[1].ChamberState = isSent;
        suspend();
        putProcedure(procedureFile("Road.000"), "", steps);
        records::TStartTestParams change = dialog();
        change.StartOption = records::StartKind::SuspendModifyResume;
        change.subChNr = channel;
        submit(change);
    };
    start(warm("60"), {channel});
    ASSERT_TRUE(reaches(channel, Waiting));
    goOnWith(warm("45"));
    ASSERT_TRUE(reaches(channel, Waiting));
    engine->ProcessEVChamber();
    EXPECT_EQ(chambers[1].SetTemp, 45);

    engine->ChForceStepDLL(channel);
    ASSERT_TRUE(reaches(channel, Active));
    goOnWith(warm("30"));
    ASSERT_TRUE(reaches(channel, Active));
    EXPECT_EQ(chambers[1].ChamberState, isSent) << "other cells may be in it";
}

TEST_F(Journey, AChangeThatTheChannelCannotRunLeavesTheTestSuspended)
{
    const auto change = [&](const char *amperes) {
        putProcedure(procedureFile("Road.000"), "Changed",
                     {timed(charge("1"), "0:0:30", "002"), rest().end("StepTime", ">= ", "0:0:1", "003"),
                      timed(discharge(amperes), "0:0:20", "004"), endStep()});
        records::TStartTestParams params = dialog();
        params.StartOption = records::StartKind::SuspendModifyResume;
        params.subChNr = channel;
        submit(params);
    };
    startAndRest();
    suspend();
    change("99");
    ASSERT_TRUE(eventually([&] { return !user.seen().isEmpty(); }));
    EXPECT_EQ(positions[channel].Stat, Suspended);
    change("3");
    EXPECT_EQ(history(pointsAtEnd()), "C1 R0 D3");
}

TEST_F(Journey, AChangeThatFindsTheDiskFullLeavesWhatTheTestCalls)
{
    putProcedure(procedureFile("Inner.000"), "", {timed(charge("2"), "0:0:20", "002"), endStep()});
    startAndRest({call("Inner", "004"), endStep()});
    suspend();
    const auto copies = [] { return platform::findFiles(sysPath + "\\Active\\TestPro", "*"); };
    const QStringList before = copies();
    putProcedure(procedureFile("Late.000"), "", {endStep()});
    putProcedure(procedureFile("Inner.000"), "",
                 {timed(charge("4"), "0:0:20", "002"), call("Late", "003"), endStep()});
    {
        constexpr int positionsOfTwoChannels = 5102;
        const FullDisk full(positionsOfTwoChannels);
        records::TStartTestParams change = dialog();
        change.StartOption = records::StartKind::SuspendModifyResume;
        change.subChNr = channel;
        submit(change);
        ASSERT_TRUE(eventually([&] { return !user.seen().isEmpty(); }));
        EXPECT_EQ(positions[channel].Stat, Suspended);
    }
    EXPECT_EQ(copies(), before);
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(reaches(channel, Active));
    engine->ChForceStepDLL(channel);
    EXPECT_EQ(history(pointsAtEnd()), "C1 C2");
}

// The program ends before the channel is loaded.
TEST_F(Journey, AChangeOrAJumpThatHasNotBegunLeavesTheTestAsItWas)
{
    putProcedure(
        procedureFile("Inner.000"), "",
        {timed(charge("2"), "0:0:5", "002"), rest().end("StepTime", " = ", "99:0:0", "003"), endStep()});
    start({timed(rest(), "0:0:5", "003"), timed(discharge("4"), "0:0:20", "003"), call("Inner", "004"),
           timed(discharge("1"), "0:0:20", "005"), endStep()},
          {channel});
    records::TStartTestParams change = dialog();
    change.StartOption = records::StartKind::SuspendModifyResume;
    change.subChNr = channel;
    platform::setField(change.subName, u"Inner.000");
    for (const bool isJump : {false, true}) {
        ASSERT_TRUE(eventually([&] {
            return positions[channel].SubLvl == 1 && positions[channel].Stat == Active
                   && status[channel].Step == 1;
        }));
        if (isJump) {
            putFile(sysPath + "\\Active\\TestPro\\JumpStart.9999", contentOf(procedureFile("Road.000")));
            advancedStart = {.AdvStart = records::wordTrue,
                             .AdvChannel = channel,
                             .Step = 4,
                             .JumpStart = records::wordTrue};
        } else {
            suspend();
        }
        const records::TStartTestParams params = isJump ? dialog() : change;
        engine->StartTestDLL(&params);
        ASSERT_EQ(positions[channel].Stat, Start);
        engine->StorePosXX(-1); // as many commands do
        restart();
        ASSERT_TRUE(eventually(
            [&] { return positions[channel].Stat == Suspended && status[channel].RF2 == Stopped; }));
        engine->ResumePosDLL(channel, 0);
    }
    ASSERT_TRUE(reaches(channel, Active));
    engine->ChForceStepDLL(channel);
    EXPECT_EQ(history(pointsAtEnd()), "R0 C2 D1");
}

TEST_F(Journey, AResetArchivesTheTestAndFreesTheChannel)
{
    startAndRest();
    engine->ResetChan(channel);
    EXPECT_EQ(positions[channel].Stat, Available);
    EXPECT_EQ(countEvents(7, 6), 1);
    EXPECT_THAT(platform::findFiles(sysPath + "\\Active", "*"), ElementsAre());
    EXPECT_THAT(platform::findFiles(archived("TestPro"), "*"), ElementsAre("Cell.502"));
    EXPECT_EQ(pointsIn(archived("Cell.002")).back().EndCode, Stopped);

    must(platform::removeFile(archived("Cell.002")));
    must(platform::removeFile(archived("TestPro\\Cell.502")));
    start({timed(charge("2"), "0:0:20", "002"), endStep()}, {channel});
    const auto points = pointsAtEnd();
    expectNoGaps(points);
    EXPECT_EQ(history(points), "C2");
}

TEST_F(Journey, TheChargeStaysTheSameInARestAStopAndTheNextRunOfTheProgram)
{
    chParms[channel].dis.Imax = 10; // twice that of the charge side
    Step goesOnCounting = rest().end("StepTime", " = ", "99:0:0", "003");
    goesOnCounting.Option2 = 'Y';
    start({timed(charge("5"), "0:1:12", "002"), goesOnCounting, endStep()}, {channel});
    ASSERT_TRUE(eventually([&] { return status[channel].Step == 1; }));
    EXPECT_NEAR(ampHours(), 0.1, 1e-3);
    suspend();
    EXPECT_NEAR(ampHours(), 0.1, 1e-3);
    restart();
    EXPECT_NEAR(ampHours(), 0.1, 1e-3);
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(reaches(channel, Active));
    EXPECT_NEAR(ampHours(), 0.1, 1e-3);
}

TEST_F(Journey, AnAdvancedStartBeginsInMidProcedure)
{
    advancedStart = {.AdvStart = records::wordTrue,
                     .AdvChannel = channel,
                     .TestTime = 1000,
                     .StepTime = 40,
                     .Step = 2,
                     .Cycle = 7,
                     .Capacity = 0.5,
                     .Range = 4,
                     .StepTypeIndex = 2};
    start({timed(charge("1"), "0:0:30", "002"), timed(discharge("2"), "0:1:0", "003"), endStep()}, {channel});
    EXPECT_EQ(advancedStart.AdvStart, 0);

    const auto points = pointsAtEnd();
    EXPECT_EQ(history(points), "D2");
    const TTimeData &end = points.at(points.size() - 2);
    EXPECT_EQ(end.CycleNumProc, 7);
    EXPECT_NEAR(end.TestTime, 1020, 0.02);
    EXPECT_NEAR(std::abs(end.Capacity), 0.5 + 2 * 20.0 / 3600, 1e-4);
}

TEST_F(Journey, AnArchivedTestGoesOnBehindAChosenRecord)
{
    start({timed(charge("1"), "0:0:30", "002"), timed(discharge("2"), "0:0:30", "003"),
           timed(charge("3"), "0:0:30", "004"), endStep()},
          {channel});
    const auto before = pointsAtEnd();
    const TTimeData &kept = *std::ranges::find(before, ByStepTime, &TTimeData::EndCode);
    engine->ResetChan(channel);

    positions[channel].Stat = Selected;
    advancedStart = {.AdvStart = records::wordTrue,
                     .AdvChannel = channel,
                     .AppendToArchive = records::wordTrue,
                     .Step = 3,
                     .Range = 4,
                     .StepTypeIndex = 1,
                     .SelectedRecord = qint32(kept.RecNum)};
    records::TStartTestParams params = dialog();
    params.Mass = 0;
    platform::setField(params.TName, u"Cell.002");
    submit(params);

    const auto points = pointsAtEnd();
    expectOneTest(points);
    EXPECT_EQ(history(points), "C1 C3");
    EXPECT_NEAR(points.back().TestTime, 60, 0.05);
    EXPECT_EQ(positions[channel].Mass, 45);
    EXPECT_FALSE(platform::fileExists(archived("Cell.002")));
}

// On another channel, with twice the full scale. 0.02 Ah were charged before.
TEST_F(Journey, AnArchivedTestKeepsItsHalfCycle)
{
    constexpr int byHalfCycleAmpHours = 138, other = channel + 1;
    chParms[other].chg.Imax = 2 * chParms[channel].chg.Imax;
    start({timed(charge("2"), "0:0:36", "002"), rest().end("StepTime", " = ", "99:0:0", "003"), endStep()},
          {channel});
    ASSERT_TRUE(eventually([&] { return status[channel].Step == 1; }));
    suspend();
    engine->ResetChan(channel);
    putProcedure(procedureFile("Road.000"), "",
                 {timed(charge("2"), "0:0:36", "002"),
                  charge("2").end(" HC AHr ", ">= ", "0.03", "003").end("StepTime", " = ", "0:10:0", "003"),
                  endStep()});
    for (const int each : {channel, other}) {
        positions[each].Stat = Selected;
        advancedStart = {.AdvStart = records::wordTrue,
                         .AdvChannel = qint16(each),
                         .AppendToArchive = records::wordTrue,
                         .Step = 2,
                         .Range = 4,
                         .StepTypeIndex = 1};
        records::TStartTestParams params = dialog();
        params.Mass = 0;
        platform::setField(params.TName, u"Cell.002");
        const QByteArray archive = contentOf(archived("Cell.002"));
        submit(params);
        ASSERT_TRUE(reaches(each, Completed));
        const auto points = pointsOf(each);
        const auto end = std::ranges::find(points, byHalfCycleAmpHours, &TTimeData::EndCode);
        ASSERT_NE(end, points.end()) << each;
        EXPECT_NEAR(end->StepTime, 18, 2) << each;
        putFile(archived("Cell.002"), archive);
    }
}

// 0.02 Ah were charged before.
TEST_F(Journey, AnArchivedTestThatGoesOnWithADischargeBeginsAHalfCycle)
{
    constexpr int byHalfCycleAmpHours = 138;
    start({timed(charge("2"), "0:0:36", "002"), endStep()}, {channel});
    ASSERT_TRUE(reaches(channel, Completed));
    engine->ResetChan(channel);
    putProcedure(
        procedureFile("Road.000"), "",
        {timed(charge("2"), "0:0:36", "002"),
         discharge("2").end(" HC AHr ", ">= ", "0.01", "003").end("StepTime", " = ", "0:10:0", "003"),
         endStep()});
    positions[channel].Stat = Selected;
    advancedStart = {.AdvStart = records::wordTrue,
                     .AdvChannel = channel,
                     .AppendToArchive = records::wordTrue,
                     .Step = 2,
                     .Range = 4,
                     .StepTypeIndex = 2};
    records::TStartTestParams params = dialog();
    params.Mass = 0;
    platform::setField(params.TName, u"Cell.002");
    submit(params);
    const auto points = pointsAtEnd();
    const auto end = std::ranges::find(points, byHalfCycleAmpHours, &TTimeData::EndCode);
    ASSERT_NE(end, points.end());
    EXPECT_NEAR(end->TestTime, 54, 2);
}

TEST_F(Journey, AnArchivedTestLosesNothingToAStartThatFails)
{
    constexpr int other = 3;
    start({charge("1").end("StepTime", " = ", "0:1:0", "002").report("StepTime", "0:0:1"), endStep()},
          {channel});
    ASSERT_GT(pointsAtEnd().size(), 20u);
    engine->ResetChan(channel);
    const QByteArray before = contentOf(archived("Cell.002"));
    const QByteArray procedure = contentOf(archived("TestPro\\Cell.502"));

    putProcedure(procedureFile("TooMuch.000"), "",
                 {charge("900").end("StepTime", " = ", "9:0:0"), endStep()});
    for (const bool isCutShort : {false, true}) {
        positions[other].Stat = Selected;
        advancedStart = {.AdvStart = records::wordTrue,
                         .AdvChannel = other,
                         .AppendToArchive = records::wordTrue,
                         .Step = 1,
                         .Range = 4,
                         .StepTypeIndex = 1,
                         .SelectedRecord = 3};
        records::TStartTestParams params = dialog();
        platform::setField(params.TName, u"Cell.002");
        platform::setField(params.PName, isCutShort ? u"Road.000" : u"TooMuch.000");
        engine->StartTestDLL(&params);
        ASSERT_EQ(positions[other].Stat, Start) << user.seen().join(u'\n').toStdString();
        if (isCutShort) { // and the channel is reset in the next run of the program
            startPending = 0;
            restart();
            engine->ResetChan(other);
        }
        ASSERT_TRUE(eventually([&] { return positions[other].Stat == Available; }));
        EXPECT_THAT(platform::findFiles(sysPath + "\\Archive", "*"), ElementsAre("Cell.002"));
        EXPECT_EQ(contentOf(archived("Cell.002")), before);
        EXPECT_THAT(platform::findFiles(archived("TestPro"), "*"), ElementsAre("Cell.502"));
        EXPECT_EQ(contentOf(archived("TestPro\\Cell.502")), procedure);
        EXPECT_THAT(platform::findFiles(sysPath + "\\Active", "*"), ElementsAre());
    }
}

TEST_F(Journey, ReturnsToAProcedureWithForeignLettersInItsName)
{
    constexpr QStringView name = u"LiFePO₄ 充电.000";
    putWaveform("Drive", staircase(5));
    putProcedure(procedureFile("Inner.000"), "", {timed(charge("2"), "0:0:20", "002"), endStep()});
    putProcedure(procedureFile(name.toString()), "",
                 {timed(rest(), "0:0:5", "002"),
                  Step("ZodeZaro", "", "Drive").end("StepTime", " = ", "9:0:0", "003"), call("Inner", "004"),
                  timed(discharge("1"), "0:0:20", "005"), endStep()});
    records::TStartTestParams params = dialog();
    platform::setField(params.PName, name);
    positions[channel].Stat = Selected;
    submit(params);
    const QString steps = history(pointsAtEnd());
    EXPECT_TRUE(steps.endsWith("C2 D1")) << steps.toStdString();
}

TEST_F(Journey, AnArchivedTestGoesOnInItsMainProcedureWhoseNameBeginsThatOfASubroutine)
{
    putProcedure(procedureFile("Road pulse.000"), "",
                 {rest().end("StepTime", " = ", "99:0:0", "002"), endStep()});
    start({call("Road pulse", "002"), timed(charge("2"), "0:0:20", "003"),
           timed(discharge("3"), "0:0:20", "004"), endStep()},
          {channel});
    ASSERT_TRUE(
        eventually([&] { return positions[channel].SubLvl == 1 && positions[channel].Stat == Active; }));
    engine->ResetChan(channel);

    positions[channel].Stat = Selected;
    advancedStart = {.AdvStart = records::wordTrue,
                     .AdvChannel = channel,
                     .AppendToArchive = records::wordTrue,
                     .Step = 3,
                     .Range = 4,
                     .StepTypeIndex = 2};
    records::TStartTestParams params = dialog();
    platform::setField(params.TName, u"Cell.002");
    submit(params);
    EXPECT_EQ(history(pointsAtEnd()), "D3");
}

TEST_F(Journey, AJumpTakesARunningTestToAnotherStep)
{
    startAndRest({timed(charge("2"), "0:0:20", "004"), timed(discharge("3"), "0:0:20", "005"), endStep()});
    const QByteArray own = contentOf(procedureFile("Road.000"));
    const records::TAdvancedStartData jump{
        .AdvStart = records::wordTrue, .AdvChannel = channel, .Step = 4, .JumpStart = records::wordTrue};

    advancedStart = jump;
    submit(dialog());
    EXPECT_EQ(positions[channel].Stat, Active) << "the dialog has left no procedure to jump in";

    const auto jumpTo = [&](const char *amperes) {
        advancedStart = jump;
        putFile(sysPath + "\\Active\\TestPro\\JumpStart.9999", QByteArray(own).replace(">3<", amperes));
        submit(dialog());
    };
    jumpTo(">99<");
    EXPECT_EQ(positions[channel].Stat, Suspended) << "it could not run that, and goes on from here";
    jumpTo(">1.5<");
    const auto points = pointsAtEnd();
    expectOneTest(points);
    EXPECT_EQ(history(points), "C1 D1.5");
    EXPECT_EQ(contentOf(procedureFile("Road.000")), own);
    EXPECT_THAT(platform::findFiles(rootPath + "\\Procedur", "*"), ElementsAre("Road.000"));
}

TEST_F(Journey, ARegimeRunsItsProceduresAsTheyWereAtItsStart)
{
    putProcedure(procedureFile("Road.000"), "",
                 {timed(charge("1"), "0:0:20", "002").report(" SetVar ", "atStart: VAR1=7"), endStep()});
    putProcedure(procedureFile("Inner.000"), "", {timed(charge("4"), "0:0:20", "002"), endStep()});
    putProcedure(procedureFile("Second.000"), "Discharges",
                 {timed(discharge("2"), "0:0:20", "002"), call("Inner", "003"),
                  timed(discharge("3"), "0:0:20", "004"), endStep()});
    startRegime("Road.000\r\nSecond.000\r\n", u"Lot 1.2");
    putProcedure(procedureFile("Second.000"), "Rests", {timed(rest(), "0:0:20", "002"), endStep()});

    ASSERT_TRUE(eventually(
        [&] { return positions[channel].Stat == Completed && positions[channel].RegimePos == 0; }));
    const auto first = pointsIn(archived("Lot 1.2_000.002"));
    const auto second = pointsIn(sysPath + "\\Active\\Lot 1.2_001.002");
    ASSERT_EQ(history(first) + ", " + history(second), "C1, D2 C4 D3");
    EXPECT_EQ(platform::trimmedText(positions[channel].ProcComment), "Discharges");
    EXPECT_GE(second.front().TestTime, 20);
    float variable = 0;
    formats::TReadDataFile file(sysPath + "\\Active\\Lot 1.2_001.002");
    for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered;)
        file.GetVARdata(1, variable);
    EXPECT_EQ(variable, 7);

    engine->ResetChan(channel);
    EXPECT_THAT(platform::findFiles(sysPath + "\\Active\\RegimeFiles", "*"), ElementsAre());
}

TEST_F(Journey, RegimesOfOneNameRunAtTheirOwnPace)
{
    constexpr int slow = 0;
    putProcedure(procedureFile("Road.000"), "", {rest().end("StepTime", " = ", "99:0:0", "002"), endStep()});
    putProcedure(procedureFile("Second.000"), "", {timed(charge("1"), "0:0:20", "002"), endStep()});
    for (const int each : {channel, slow})
        startRegime("Road.000\r\nSecond.000\r\nSecond.000\r\n", u"Cell", each);
    for (const int each : {channel, slow}) {
        ASSERT_TRUE(reaches(each, Active));
        engine->ChForceStepDLL(each);
        ASSERT_TRUE(eventually([&] {
            return positions[each].Stat == Completed && positions[each].RegimePos == 0;
        })) << user.seen().join(u'\n').toStdString();
    }
    for (const char *file : {"Archive\\Cell_001.001", "Active\\Cell_002.001", "Archive\\Cell_001.002"})
        EXPECT_EQ(history(pointsIn(sysPath + "\\" + file)), "C1") << file;
}

TEST_F(Journey, ARegimeThatFindsTheDiskFullGoesOnAfterTheResume)
{
    putProcedure(
        procedureFile("Road.000"), "",
        {rest().end("StepTime", " = ", "99:0:0", "002"), timed(charge("1"), "0:0:20", "003"), endStep()});
    putProcedure(procedureFile("Second.000"), "", {timed(charge("1"), "0:0:20", "002"), endStep()});
    startRegime("Road.000\r\nSecond.000\r\n");
    {
        ASSERT_TRUE(reaches(channel, Active));
        engine->HoldStarts(1);
        engine->ChForceStepDLL(channel);
        ASSERT_TRUE(reaches(channel, Start));
        constexpr int positionsOfTwoChannels = 5102;
        const FullDisk full(positionsOfTwoChannels);
        engine->HoldStarts(0);
        ASSERT_TRUE(eventually([&] { return !user.seen().isEmpty(); }));
        EXPECT_EQ(positions[channel].Stat, Suspended);
    }
    records::TStartTestParams change = dialog(); // of a test that has not begun
    change.StartOption = records::StartKind::SuspendModifyResume;
    change.subChNr = channel;
    submit(change);
    restart();
    engine->ResumePosDLL(channel, 0);
    EXPECT_EQ(history(pointsIn(archived("Cell_000.002"))), "C1");
    ASSERT_TRUE(eventually(
        [&] { return positions[channel].Stat == Completed && positions[channel].RegimePos == 0; }));
    EXPECT_EQ(history(pointsIn(sysPath + "\\Active\\Cell_001.002")), "C1");
}

TEST_F(Journey, ARegimeGoesOnWhenItsMissingLineIsBack)
{
    putProcedure(procedureFile("Road.000"), "", {timed(charge("1"), "0:0:20", "002"), endStep()});
    startRegime("Road.000\r\nLater.000\r\n");
    ASSERT_TRUE(reaches(channel, Problem));
    putFile(sysPath + "\\Active\\RegimeFiles\\Cell.0002.002", contentOf(procedureFile("Road.000")));
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(eventually(
        [&] { return positions[channel].Stat == Completed && positions[channel].RegimePos == 0; }));
    EXPECT_EQ(history(pointsIn(sysPath + "\\Active\\Cell_001.002")), "C1");
}

TEST_F(Journey, ARegimeGoesOnWithoutADataFileThatSomebodyHasDraggedAway)
{
    putProcedure(
        procedureFile("Road.000"), "",
        {rest().end("StepTime", " = ", "99:0:0", "002"), timed(charge("1"), "0:0:20", "003"), endStep()});
    putProcedure(procedureFile("Second.000"), "", {timed(discharge("1"), "0:0:20", "002"), endStep()});
    for (const QString test : {"Late", "Soon"}) { // when the file is back
        startRegime("Road.000\r\nSecond.000\r\n", test);
        ASSERT_TRUE(reaches(channel, Active));
        const QString name = test + "_000.002", path = sysPath + "\\Active\\" + name,
                      away = sysPath + "\\" + name;
        must(platform::moveFile(path, away));
        engine->HoldStarts(1);
        engine->ChForceStepDLL(channel);
        ASSERT_TRUE(reaches(channel, Start));
        if (test == "Soon")
            must(platform::moveFile(away, path));
        engine->HoldStarts(0);
        ASSERT_TRUE(eventually([&] {
            return positions[channel].Stat == Completed && positions[channel].RegimePos == 0;
        })) << user.seen().join(u'\n').toStdString();
        EXPECT_EQ(history(pointsIn(sysPath + "\\Active\\" + test + "_001.002")), "D1");

        if (test == "Late")
            must(platform::moveFile(away, path));
        engine->ResetChan(channel);
        EXPECT_EQ(history(pointsIn(archived(name))), "C1");
    }
}

TEST_F(Journey, ARegimeGoesOnWithALineThatWasCorrected)
{
    const auto put = [](const char *name, const Step &step, const char *note = "",
                        const char *description = "") {
        Step end = endStep();
        end.Listing = note;
        putProcedure(procedureFile(name), description, {timed(step, "0:0:20", "002"), end});
    };
    const auto isRefused = [&](int line) {
        return eventually(
            [&] { return positions[channel].Stat == Suspended && positions[channel].RegimePos == line; });
    };
    put("Road.000", charge("2"));
    put("Second.000", discharge("99"), "[REGIME GOTO 1]");
    startRegime("Road.000\r\nSecond.000\r\n");
    ASSERT_TRUE(isRefused(2));
    put("Second.000", discharge("98"));
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(eventually([&] { return user.seen().filter("could not be loaded").size() == 2; }));

    chParms[channel].chg.Imax = chParms[channel].chg.Ilim = 1; // below that of the first line
    put("Second.000", discharge("1"), "[REGIME GOTO 1]");
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(isRefused(1));
    put("Road.000", charge("0.5"), "[REGIME TERMINATE]", "Corrected");
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(eventually([&] {
        return positions[channel].Stat == Completed && positions[channel].RegimePos == 0;
    })) << user.seen().join(u'\n').toStdString();
    EXPECT_EQ(history(pointsIn(archived("Cell_001.002"))), "D1");
    EXPECT_EQ(history(pointsIn(sysPath + "\\Active\\Cell_000.002")), "C0.5");
    EXPECT_EQ(platform::trimmedText(positions[channel].ProcComment), "Corrected");
}

TEST_F(Journey, ARegimeGoesOnWhenItsListCanBeReadAgain)
{
    putProcedure(
        procedureFile("Road.000"), "",
        {rest().end("StepTime", " = ", "99:0:0", "002"), timed(charge("1"), "0:0:20", "003"), endStep()});
    putProcedure(procedureFile("Second.000"), "", {timed(discharge("1"), "0:0:20", "002"), endStep()});
    startRegime("Road.000\r\nSecond.000\r\n");
    ASSERT_TRUE(reaches(channel, Active));
    const QString list = sysPath + "\\Active\\RegimeFiles\\Cell.QRF.002";
    must(platform::moveFile(list, list + ".aside"));
    engine->ChForceStepDLL(channel);
    ASSERT_TRUE(reaches(channel, Problem));
    EXPECT_TRUE(eventually([&] { return !user.seen().filter("its list cannot be read").isEmpty(); }));

    must(platform::moveFile(list + ".aside", list));
    engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(eventually(
        [&] { return positions[channel].Stat == Completed && positions[channel].RegimePos == 0; }));
    EXPECT_EQ(history(pointsIn(archived("Cell_000.002"))), "C1");
    EXPECT_EQ(history(pointsIn(sysPath + "\\Active\\Cell_001.002")), "D1");
}

TEST_F(Journey, ARegimeCanGoBackToItsFirstLine)
{
    Step again = endStep();
    again.Listing = "[REGIME GOTO 1]";
    putProcedure(procedureFile("Road.000"), "", {timed(charge("1"), "0:0:20", "002"), again});
    startRegime("Road.000\r\n");

    ASSERT_TRUE(eventually([&] { return platform::fileExists(archived("Cell_000_001.002")); }));
    EXPECT_EQ(history(pointsIn(archived("Cell_000_000.002"))), "C1");
    EXPECT_EQ(history(pointsIn(archived("Cell_000_001.002"))), "C1");
}

TEST_F(Journey, ABoardThatWasResetGetsItsFirmwareAndItsTestBack)
{
    putFile(rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    startAndRest({timed(discharge("2"), "0:0:20", "004"), endStep()});

    simulator::SimulatedBoard &board = *simulatedBoards.front();
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(eventually([&] {
        return countEvents(1, 1) == 1 && positions[channel].Stat == Active && board.status(channel).Step == 1;
    }));
    engine->ChForceStepDLL(channel);
    EXPECT_EQ(history(pointsAtEnd()), "C1 D2");
}

TEST_F(Journey, AllTestsOfABoardThatWasResetGoOnTogether)
{
    putFile(rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
    std::vector<int> channels(8);
    std::iota(channels.begin(), channels.end(), 0);
    start({charge("1").end("StepTime", " = ", "0:40:0").report("StepTime", "0:1:0"), endStep()}, channels);
    for (const int each : channels)
        ASSERT_TRUE(reaches(each, Active));
    simulatedBoards.front()->with([](simulator::Board &board) { board.reset(); });
    for (const int each : channels)
        ASSERT_TRUE(reaches(each, Problem));
    for (const int each : channels)
        engine->ResumePosDLL(each, records::wordTrue);
    for (const int each : channels) {
        ASSERT_TRUE(reaches(each, Completed));
        EXPECT_EQ(std::ranges::count(pointsOf(each), Stopped, &TTimeData::EndCode), 0) << each;
    }
}

} // namespace
