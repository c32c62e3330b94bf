#include "formats/datafile/headerdata.h"
#include "formats/datafile/readdatafile.h"
#include "frontend/start/tests/desk.h"
#include "frontend/startup/engine/channelcommands.h"
#include "frontend/startup/files/activefiles.h"
#include "frontend/startup/files/restartpoint.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/processes/instancelock.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "records/dataheader.h"
#include "records/devices/chambershare.h"
#include "records/position.h"

#include <QTest>

// The dialog, the engine and simulated boards together.
namespace {

using namespace frontend;
using namespace test;
using enum ChannelState;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr int channel = 6;
const QString waitingProcedure = "Waiting, under a name of more than 25 letters";
constexpr int valueColumn = 3;
constexpr double speed = 40;

Step timed(Step step, const char *time, const char *target)
{
    return step.end("StepTime", " = ", time, target).report("StepTime", "0:0:2");
}

class Road : public Desk
{
protected:
    Road()
    {
        lab.putProcedure("Short", {timed(charge("1"), "0:0:10", "002"),
                                   timed(discharge("2"), "0:0:10", "003"), endStep()});
        putWaiting("0.5");
    }

    void putWaiting(const char *current)
    {
        lab.putProcedure(waitingProcedure,
                         {Step("  Do 1  "), timed(charge(current), "9:0:0", "003"),
                          Step(" Loop 1 ").end("Loop Cnt", " = ", "7", "004"),
                          timed(discharge("3").limit("Voltage ", "1.000000001"), "0:0:10", "005"),
                          timed(discharge("0.250000001"), "0:0:10", "006"), endStep()});
    }

    static QString dataFile() { return LocateActiveFile(FindActiveFile(channel)); }

    std::vector<formats::TTimeData> pointsAtEnd()
    {
        EXPECT_TRUE(lab.reaches(channel, Completed)) << told().join(u'|').toStdString();
        dll::FlushCloseDataFile(channel, 2);
        formats::TReadDataFile file(dataFile());
        std::vector<formats::TTimeData> points;
        for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered;)
            points.push_back(point);
        return points;
    }

    // "2:C0.5" is step 2, charging with 0.5 A.
    static QString stepsOf(const std::vector<formats::TTimeData> &points)
    {
        QStringList steps;
        for (const formats::TTimeData &point : points) {
            if (point.EndCode == 1)
                steps << QString("%1:%2%3")
                             .arg(point.StepNum)
                             .arg(QChar(point.MainMode))
                             .arg(std::abs(point.Current), 0, 'g', 2);
        }
        steps.erase(std::unique(steps.begin(), steps.end()), steps.end());
        return steps.join(u' ');
    }

    void runUntilCharging(double amperes)
    {
        ASSERT_TRUE(lab.runUntil([&] {
            const records::chInfoType status = lab.boards[0]->status(channel);
            return stateOf(channel) == Active && status.step_time > 500
                   && state().status[channel].step_time > 500
                   && std::abs(status.current * 5.0 / 65535 - amperes) < 0.01;
        })) << told().join(u'|').toStdString();
    }

    void startWaiting()
    {
        lab.switchOn(speed);
        state().AdvancedStartRecord = {
            .AdvStart = records::wordTrue, .AdvChannel = channel, .Step = 2, .Loops = {0, 5}};
        lab.startTest({channel}, waitingProcedure);
        runUntilCharging(0.5);
    }

    void archiveShortTest(const QString &name)
    {
        lab.startTest({channel}, "Short", name);
        ASSERT_TRUE(lab.reaches(channel, Completed));
        dll::ResetChan(channel);
        ASSERT_TRUE(lab.reaches(channel, Available));
    }
};

struct PageCase {
    int screen;
    std::vector<std::tuple<const char *, const char *, int, QVariant>>
        fields; // typed, and stored at that offset
};

class RoadOfPage : public Road, public testing::WithParamInterface<PageCase>
{
};

// clang-format off
const PageCase pageCases[] = {
    {2, {{"CommentEdit", "5 € each", 4, "5 € each"}, {"LoadResEdit", "3,9 Ohm", 260, 3.9f}, {"", "", 551, "3,9 Ohm"},
         {"DisChSchEdit", "C/20", 264, "C/20"}, {"TestEndVEdit", "0.9", 289, 0.9f}, {"TestTempEdit", "21", 293, 21.0f},
         {"SampleRateEdit", "6", 297, 6.0f}, {"Init2FNEdit", "Cell", 301, "Cell"}, {"TestCodeCombo", "T", 351, "T"},
         {"StorageCombo", "S", 401, "S"}, {"FactoryCombo", "F", 451, "F"}, {"TypeCodeCombo", "AA", 501, "AA"},
         {"BatchEdit", "B", 576, "B"}, {"", "", 601, QDate::currentDate()}}},
    {3, {{"Comment_3_Edit", "C", 4, "C"}, {"TC_2_Edit", "07", 260, "00000.07.0000"}, {"IECCombo", "LR6", 280, "LR6"},
         {"ManufacturerCombo", "M", 300, "M"}, {"", "", 320, QDate::currentDate()}, {"StorageCombo_3_", "S", 328, "S"},
         {"TempCombo", "T", 348, "T"}, {"HumCombo", "H", 368, "H"}, {"EV1Combo", "1", 388, 1.0f}, {"", "", 392, 0.0f},
         {"EV3Combo", "3", 396, 3.0f}, {"XMaxCombo", "4", 404, 4.0f}, {"YMinCombo", "5", 408, 5.0f},
         {"YMaxCombo", "6,5", 412, 6.5f}}},
    {5, {{"Comment5Edit", "C", 4, "C"}, {"TypeCode5Combo", "AA", 260, "AA"}, {"LOTno5Edit", "L", 280, "L"},
         {"Factory5Combo", "F", 300, "F"}, {"", "", 320, QDate::currentDate()}, {"Storage5Combo", "S", 328, "S"},
         {"LoadRes5Edit", "10", 348, "10"}, {"TestTemp5Edit", "21", 368, "21"}, {"TestCode5Combo", "T", 388, "T"},
         {"TestEndV5Edit", "0.8", 408, 0.8f}}},
    {7, {{"Comment_7_Edit", "C", 4, "C"}, {"Serial_7_Combo", "S", 260, "S"}, {"SpecCap_7_Combo", "2 Ah", 280, "2 Ah"},
         {"XMax_7_Combo", "1", 304, 1.0f}, {"YMin_7_Combo", "2", 308, 2.0f}, {"YMax_7_Combo", "3", 312, 3.0f},
         {"", "", 316, 0.0f}, {"Y2Max_7_Combo", "5", 320, 5.0f}}},
    {11, {{"CellTypeCombo11", "AA", 4, "AA"}, {"ChemistryCombo11", "C", 54, "C"}, {"ManufacturerCombo11", "M", 104, "M"},
          {"SampleIDEdit11", "S", 162, "S"}, {"EV1Combo11", "1", 212, 1.0f}, {"EV2Combo11", "2", 216, 2.0f},
          {"ChartTypeCombo11", "Hours", 220, 2}, {"ExpiryDateText", "May", 222, "May"},
          {"TestFileNameEdit_11_", "Cell", 2, 1}}},
};
// clang-format on

QVariant storedAt(const QByteArray &block, int offset, const QVariant &like)
{
    switch (like.typeId()) {
    case QMetaType::Float:
        return platform::valueAt<float>(block, offset);
    case QMetaType::Int:
        return int(platform::valueAt<quint16>(block, offset));
    case QMetaType::QDate:
        return platform::dateOf(platform::valueAt<double>(block, offset));
    default:
        return platform::fromAnsi(block.mid(offset, 20)).trimmed();
    }
}

TEST_P(RoadOfPage, ReachesTheBoardAndTheDataFile)
{
    settings().Initialization_Screen = qint16(GetParam().screen);
    lab.switchOn(speed);
    state().initial7Data.Y2Min = 99;
    open(channel);
    choose("Short.000");
    for (const auto &[field, typed, offset, stored] : GetParam().fields) {
        if (*field)
            enter(field, typed);
    }
    lookAt(dialog(), QString("page-%1").arg(GetParam().screen));
    click("StartBtn");
    ASSERT_EQ(stepsOf(pointsAtEnd()), "1:C1 2:D2");

    const QByteArray file = contentOf(dataFile());
    const auto header = platform::valueAt<records::HeaderType>(file);
    const QByteArray block = file.mid(header.AddInitDataPtr - 1, header.AddInitDataLen);
    EXPECT_EQ(platform::valueAt<quint16>(block), GetParam().screen);
    for (const auto &[field, typed, offset, stored] : GetParam().fields)
        EXPECT_EQ(storedAt(block, offset, stored).toString(), stored.toString()) << "at " << offset;
}

INSTANTIATE_TEST_SUITE_P(Pages, RoadOfPage, testing::ValuesIn(pageCases),
                         [](const auto &page) { return std::to_string(page.param.screen); });

TEST_F(Road, EveryNameKeepsItsLettersInTheDataFile)
{
    lab.putProcedure("循环测试", {timed(charge("1"), "0:0:10", "002"), endStep()}, "容量");
    lab.switchOn(speed);
    open(channel);
    choose("循环测试.000");
    enter("TestFileNameEdit", "电池-01");
    enter("Comment_0_1_Edit", "首次充电");
    click("StartBtn");
    ASSERT_EQ(stepsOf(pointsAtEnd()), "1:C1");

    formats::TReadDataFile file(dataFile());
    formats::THeaderData header;
    file.GetHeaderData(header);
    EXPECT_EQ((QStringList{header.TestName, header.ProcName, header.ProcDesc, header.TestInfo}).join(u'|'),
              "电池-01|循环测试.000|容量|首次充电");

    const QString old = archiveFolder + "Old.007"; // of a version without these letters
    putFile(old, contentOf(dataFile()).replace("循环测试.000", "????????????.000"));
    EXPECT_EQ(must(GetDataFileProcName(old)), "循环测试.000");
}

// The engine's start of this screen type goes on in a window of its own.
TEST_F(Road, PageSixWaitsForTheInitializationWindow)
{
    settings().Initialization_Screen = 6;
    lab.switchOn(speed);
    open(channel);
    choose("Short.000");
    enter("TestFileNameEdit_6_", "4711");
    enter("MinCapCombo", "2.5");
    enter("OperatorCombo_6_", "Kim");
    lookAt(dialog(), "page-6");
    click("StartBtn");
    QWidget *window = openWindow("TInitialize1Form");
    ASSERT_TRUE(window) << told().join(u'|').toStdString();
    dll::NewSentStartMsg();
    ASSERT_EQ(stateOf(channel), Start);
    type(*window, "InitCycleEdit", "12");
    test::click(*window, "SetThisBtn");
    test::click(*window, "OKBtn");

    const auto points = pointsAtEnd();
    ASSERT_EQ(stepsOf(points), "1:C1 2:D2");
    EXPECT_EQ(points.front().CycleNumProc, 12);
    EXPECT_EQ(FindActiveFile(channel), "Short_4711.007");
    const QByteArray file = contentOf(dataFile());
    const auto header = platform::valueAt<records::HeaderType>(file);
    const QByteArray block = file.mid(header.AddInitDataPtr - 1, header.AddInitDataLen);
    ASSERT_EQ(block.size(), 308);
    EXPECT_EQ(platform::valueAt<quint16>(block), 6);
    EXPECT_EQ(block.mid(4, 256).trimmed() + block.mid(280, 20).trimmed(), "4711Kim");
    EXPECT_EQ(platform::valueAt<float>(block, 300), 2.5);
}

TEST_F(Road, AnAdvancedStartSurvivesTheNextOpening)
{
    lab.switchOn(speed);
    open(channel);
    choose("Short.000");
    click("AdvStartCheck");
    clickCell("AdvProcGrid", 1, valueColumn);
    press(dialog(), Qt::Key_F2);
    EXPECT_EQ(focus(), "AdvProcGrid") << "a value edited here would not be run";
    enter("TestTimeEdit", "1:00:00");
    enter("CycleSpinEdit", "12");
    enter("CyclesEdit", "30");
    enter("CapacityEdit", "0,25");
    click("ScapCk");
    lab.user->willAnswer(platform::Button::Ok, "2,5");
    click("StartBtn");
    EXPECT_EQ(state().positions[channel].Mass, 2.5F);
    EXPECT_EQ(state().positions[channel].EndCycle, 43) << "its board ends it as it begins that cycle";
    open(0);

    const auto points = pointsAtEnd();
    ASSERT_EQ(stepsOf(points), "2:D2");
    EXPECT_NEAR(points.front().TestTime, 3600, 3);
    EXPECT_NEAR(points.front().Capacity, 0.25, 0.005);
    EXPECT_EQ(points.front().CycleNumProc, 12);
    EXPECT_EQ(stateOf(0), Selected);
}

// Step 2 was a discharge when it was chosen.
TEST_F(Road, AnAdvancedStartBeginsInNoStepThatWasNotShown)
{
    settings().Advanced_Start_Screen = 2;
    lab.switchOn(speed);
    open(channel);
    choose("Short.000");
    enter("StepSpinEdit", "2");
    lab.putProcedure("Short", {timed(charge("1"), "0:0:10", "002"), timed(charge("3"), "0:0:10", "003"),
                               timed(discharge("2"), "0:0:10", "004"), endStep()});
    click("StartBtn");
    EXPECT_THAT(told().join(u'|').toStdString(), HasSubstr("has other steps than those that were shown."));
    EXPECT_EQ(textOf("StepSpinEdit"), "1");
    EXPECT_EQ(stateOf(channel), Selected);

    enter("StepSpinEdit", "2.7"); // of which the table marks none
    click("StartBtn");
    EXPECT_EQ(told().join(u'|'), "The procedure has no step 0.");
    enter("StepSpinEdit", "3");
    click("StartBtn");
    EXPECT_EQ(stepsOf(pointsAtEnd()), "3:D2");
}

class RoadOfJump : public Road, public testing::WithParamInterface<int>
{
};

TEST_P(RoadOfJump, GoesOnWithTheEditedValueAndCutsNoOther)
{
    settings().Initialization_Screen = qint16(GetParam());
    settings().UseVGain = records::wordTrue;
    startWaiting();
    state().positions[channel].VGain = 4;
    state().positions[1].Stat = Selected;
    lab.putProcedure(waitingProcedure, {timed(charge("4"), "9:0:0", "002"), endStep()}); // for the next cells
    openJump(channel);
    EXPECT_EQ(textOf("ChannelEdit") + textOf("ProcEdit"), " 7" + waitingProcedure + ".000");
    EXPECT_TRUE(shows("LoopSpinEdit1") && !shows("StartBtn"));
    EXPECT_EQ(textOf("LoopSpinEdit1"), "5");
    lookAt(dialog(), QString("jump-%1").arg(GetParam()));
    scan("Short.000");
    EXPECT_EQ(textOf("ProcEdit"), waitingProcedure + ".000");

    editCell(3, valueColumn, "5.1");
    click("JumpBtn");
    EXPECT_THAT(told(), ElementsAre("The entered current is out of range"));
    ASSERT_TRUE(isStartDialogVisible());
    processEventsFor(std::chrono::milliseconds(10));
    editCell(3, valueColumn, "1,5");
    EXPECT_FALSE(shows("LoopSpinEdit1"));
    child(dialog(), "Dot").setFocus();
    scan("START.CMD");

    EXPECT_EQ(stepsOf(pointsAtEnd()), "2:C0.5 4:D1.5 5:D0.25");
    const QByteArray file = contentOf(dataFile());
    EXPECT_TRUE(file.count("1.000000001") == 2 && file.count("0.250000001") == 2) << "once in each section";
    EXPECT_EQ(state().positions[channel].VGain, 4);
    EXPECT_EQ(stateOf(1), Selected);
}

INSTANTIATE_TEST_SUITE_P(Screens, RoadOfJump, testing::Values(0, 6, 7, 11));

TEST_F(Road, AJumpNeverRunsAnOlderJumpFile)
{
    startWaiting();
    const QString older = putFile(sample::sysPath + "\\Active\\TestPro\\JumpStart.9999",
                                  contentOf(procedureFolder + "Short.000"));
    openJump(channel);
    must(platform::removeFile(procedureFolder + waitingProcedure + ".000"));
    must(platform::removeFile(dataFile()));
    click("JumpBtn");
    EXPECT_THAT(told().join(u'|').toStdString(), HasSubstr("The test goes on as it was."));
    EXPECT_FALSE(platform::fileExists(older));
    EXPECT_EQ(stateOf(channel), Active);
}

TEST_F(Road, AJumpWithinASubroutineLeadsBackToItsCaller)
{
    lab.putProcedure(
        "Inner", {timed(charge("0.5"), "9:0:0", "002"), timed(discharge("3"), "0:0:10", "003"), endStep()});
    lab.putProcedure("Outer", {timed(charge("1"), "0:0:10", "002"),
                               Step("SubRout ", "", "Inner").end("StepTime", " = ", "0:0:1", "003"),
                               timed(discharge("2"), "0:0:10", "004"), endStep()});
    lab.switchOn(speed);
    lab.startTest({channel}, "Outer");
    runUntilCharging(0.5);
    openJump(channel);
    EXPECT_EQ(textOf("ProcEdit"), "Inner.000");
    platform::setField(state().positions[channel].ProcName, u"Outer"); // as if it had returned
    click("JumpBtn");
    EXPECT_THAT(told().join(u'|').toStdString(), HasSubstr("The test is in \"Outer\" now."));
    ASSERT_TRUE(isStartDialogVisible());
    platform::setField(state().positions[channel].ProcName, u"Inner");
    editCell(1, valueColumn, "1.5");
    click("JumpBtn");
    EXPECT_EQ(stepsOf(pointsAtEnd()), "1:C1 1:C0.5 2:D1.5 3:D2");
}

// By a client, a colleague or an alarm, of which the operator at the dialog sees nothing.
TEST_F(Road, AJumpDrivesNoCellThatWasStoppedSinceTheDialogOpened)
{
    startWaiting();
    openJump(channel);
    dll::ChStopDLL(channel, records::wordTrue, 0);
    ASSERT_TRUE(lab.reaches(channel, Suspended));
    click("JumpBtn");
    EXPECT_THAT(told().join(u'|').toStdString(), HasSubstr("has been suspended since"));
    EXPECT_EQ(stateOf(channel), Suspended);

    click("CancelBtn");
    openJump(channel);
    clickCell("AdvProcGrid", 3, valueColumn);
    click("JumpBtn");
    EXPECT_EQ(stepsOf(pointsAtEnd()), "2:C0.5 4:D3 5:D0.25");
}

// Whoever has chosen none sees the one that the test was in when the dialog opened.
TEST_F(Road, AJumpAsksBeforeItGoesBackToAStepThatTheTestHasLeft)
{
    lab.putProcedure("Steps", {timed(charge("1"), "0:2:0", "002"), timed(discharge("2"), "9:0:0", "003"),
                               timed(charge("3"), "9:0:0", "004"), endStep()});
    lab.switchOn(speed);
    lab.startTest({channel}, "Steps");
    runUntilCharging(1);
    openJump(channel);
    ASSERT_TRUE(lab.runUntil([] { return state().status[channel].Step == 1; }));
    lab.user->willAnswer(platform::Button::No);
    click("JumpBtn");
    EXPECT_THAT(told(),
                ElementsAre("Channel 7 has gone on to step 2 meanwhile. Jump to step 1 nevertheless?"));

    const auto answering = platform::setMessageHook([](const platform::Message &, const auto &answered) {
        platform::setField(state().positions[channel].ProcName, u"Called"); // before anybody answers
        answered({platform::Button::Yes});
    });
    click("JumpBtn");
    platform::setMessageHook(answering);
    ASSERT_TRUE(isStartDialogVisible());
    platform::setField(state().positions[channel].ProcName, u"Steps");
    clickCell("AdvProcGrid", 3);
    click("JumpBtn");
    EXPECT_TRUE(lab.runUntil([] { return state().status[channel].Step == 2; }));
    EXPECT_THAT(told(), testing::IsEmpty());
}

TEST_F(Road, AJumpMakesNoPassAgainThatWasMadeWhileTheDialogWasOpen)
{
    lab.putProcedure("Life", {Step("  Do 1  "), timed(charge("1"), "0:0:10", "003"),
                              Step(" Loop 1 ").end("Loop Cnt", " = ", "50", "004"), endStep()});
    lab.switchOn(speed);
    lab.startTest({channel}, "Life");
    const auto left = [] { return int(state().status[channel].loopcount[0]); };
    ASSERT_TRUE(lab.runUntil([&] { return left() > 0; }));
    openJump(channel);
    clickCell("AdvProcGrid", 1);
    const int offered = textOf("LoopSpinEdit1").toInt();
    ASSERT_TRUE(lab.runUntil([&] { return left() <= offered - 4; }));
    const int before = left();
    click("JumpBtn");
    int most = 0;
    ASSERT_TRUE(lab.runUntil([&] {
        most = std::max(most, left());
        return stateOf(channel) == Active && left() < before - 1;
    }));
    EXPECT_LE(most, before + 1) << offered << " were offered"; // a pass may lack its first record

    openJump(channel);
    clickCell("AdvProcGrid", 1);
    enter("LoopSpinEdit1", "2");
    click("JumpBtn");
    EXPECT_TRUE(lab.runUntil([&] { return stateOf(channel) == Active && left() <= 2; }));
}

TEST_F(Road, AJumpKeepsTheLongTextsOfATestThatAnOlderProgramStarted)
{
    startWaiting();
    dll::FlushCloseDataFile(channel, 2);
    QByteArray file = contentOf(dataFile());
    auto header = platform::valueAt<records::HeaderType>(file);
    header.XMLProcSize = 0; // only the rows, which hold 8 letters
    putFile(dataFile(), file.replace(0, sizeof header, platform::bytesOf(header)));
    openJump(channel);
    clickCell("AdvProcGrid", 3, valueColumn);
    click("JumpBtn");
    EXPECT_EQ(stepsOf(pointsAtEnd()), "2:C0.5 4:D3 5:D0.25");
    EXPECT_EQ(contentOf(dataFile()).count("0.250000001"), 2) << "once in each section";
}

// Another channel is marked, for which the dialog offers an advanced start.
TEST_F(Road, TheSuspendedChannelThatIsOutlinedGoesOnWithTheChangedProcedure)
{
    settings().Advanced_Start_Screen = 2;
    startWaiting();
    suspendChannel(channel);
    ASSERT_TRUE(lab.reaches(channel, Suspended));
    putWaiting("1.5");
    state().positions[1].Stat = Selected;
    openAt(channel);
    choose(waitingProcedure + ".000");
    const std::array dropped{"TestFileNameEdit", "Comment_0_1_Edit", "ScapCk", "VGainCombo",
                             "AbsTRepAlignCheck"};
    const auto isOpen = [&](const char *field) { return child(dialog(), field).isEnabled(); };
    for (const bool ticked : {true, false, true}) {
        click("opSMR");
        EXPECT_EQ(std::ranges::count_if(dropped, isOpen), ticked ? 0 : std::ssize(dropped));
    }
    EXPECT_THAT(told().join(u'|').toStdString(), HasSubstr("WARNING! The intent"));
    EXPECT_TRUE(isOpen("CyclesEdit") && !shows("IgnoreLostSMBcheck"));
    lookAt(dialog(), "suspended");
    state().CurrentChannel = 2; // whichever is outlined by now, the tick names the one that goes on
    click("StartBtn");
    runUntilCharging(1.5);
    EXPECT_EQ(stateOf(1), Selected);
    EXPECT_EQ(FindActiveFile(channel), "Cell.007");
}

TEST_F(Road, ASuspendedTestGoesOnWithAnotherTypeOfStepOnlyWhenConfirmed)
{
    startWaiting();
    suspendChannel(channel);
    ASSERT_TRUE(lab.reaches(channel, Suspended));
    lab.putProcedure(waitingProcedure, {Step("  Do 1  "), timed(discharge("1.5"), "9:0:0", "003"),
                                        Step(" Loop 1 ").end("Loop Cnt", " = ", "7", "004"), endStep()});
    openAt(channel);
    choose(waitingProcedure + ".000");
    click("opSMR");
    told();
    lab.user->willAnswer(platform::Button::No);
    click("StartBtn");
    EXPECT_THAT(told().join(u'|').toStdString(), HasSubstr("step 2, \"Charge\""));
    EXPECT_EQ(stateOf(channel), Suspended);
}

TEST_F(Road, AnArchivedTestGoesOnFromTheChosenRecord)
{
    settings().Advanced_Start_Screen = 2;
    lab.switchOn(speed);
    archiveShortTest("Old");
    archiveShortTest("Older");
    const auto pickRecord = [&](int row) {
        onceOpen("DispRecordsForm", [row](QWidget &form) {
            lookAt(form);
            auto &grid = child<QTableView>(form, "Grid");
            grid.setCurrentIndex(grid.model()->index(row, 0));
            test::click(form, "OKBtn");
        });
        click("RemLastRecsBtn");
    };
    open(channel);
    pickArchived("");
    EXPECT_TRUE(shows("GetInitDataBtn") && told().isEmpty());

    enter("CrateEdit", "0.5");
    pickArchived("Older.007");
    pickRecord(0);
    EXPECT_EQ(told().last(), "Initial data from data record  1");
    EXPECT_NE(textOf("CrateEdit"), "0.5");
    click("StartArchTestCheck");
    EXPECT_EQ(textOf("CrateEdit"), "0.5") << "another cell's rate";
    pickArchived("Old.007");
    EXPECT_THAT(told(), ElementsAre(testing::_, testing::_, "Initial data from the last data record"));
    pickRecord(1);
    const QString time = textOf("TestTimeEdit");
    choose(waitingProcedure + ".000");
    choose("Short.000");
    EXPECT_EQ(textOf("TestTimeEdit"), time);
    lookAt(dialog(), "append");
    click("StartBtn");

    const auto points = pointsAtEnd();
    EXPECT_EQ(FindActiveFile(channel), "Old.007");
    ASSERT_EQ(stepsOf(points), "1:C1 2:D2");
    EXPECT_NEAR(points.back().TestTime, 20, 0.5);
    EXPECT_NEAR(std::ranges::find(points, 129, &formats::TTimeData::EndCode)->Capacity, 10 / 3600.0, 1e-4);
}

// Its charge ended at once, by the time of the step that the test had been in.
TEST_F(Road, AnArchivedTestThatGoesOnFromAnotherStepBeginsItAnew)
{
    settings().Advanced_Start_Screen = 2;
    Step countsOn = charge("1");
    countsOn.Option1 = countsOn.Option2 = 'Y';
    lab.putProcedure("Counts on", {countsOn, discharge("2"), endStep()});
    lab.switchOn(speed);
    archiveShortTest("Old");
    open(channel);
    pickArchived("Old.007");
    const QString stepTime = textOf("StepTimeEdit"), energy = textOf("EnergyEdit");
    EXPECT_TRUE(stepTime.startsWith("00:00:10.")) << "an ended step must not run again unasked";
    choose("Counts on.000");
    clickCell("AdvProcGrid", 0);
    EXPECT_EQ(textOf("StepTimeEdit") + textOf("EnergyEdit"), stepTime + energy) << "by its options";
    choose("Short.000");
    clickCell("AdvProcGrid", 0);
    clickCell("AdvProcGrid", 1);
    EXPECT_EQ(textOf("StepTimeEdit") + textOf("EnergyEdit"), stepTime + energy) << "the step goes on";
    enter("EnergyEdit", "0.5");
    clickCell("AdvProcGrid", 0);
    EXPECT_EQ(textOf("EnergyEdit"), "0.5") << "typed";
    click("StartBtn");

    const auto points = pointsAtEnd();
    EXPECT_EQ(stepsOf(points), "1:C1 2:D2 1:C1 2:D2");
    EXPECT_NEAR(points.back().TestTime, 40, 1);
}

// Start drove the cell by a step that the test had never been in, less the time of its last one.
TEST_F(Road, AnEndedTestGoesOnFromTheStepThatItRanLastOrFromWhatReplacedItsEnd)
{
    settings().Advanced_Start_Screen = 2;
    std::vector<Step> steps{timed(charge("1"), "0:0:10", "003"), timed(discharge("2"), "0:0:20", "003"),
                            endStep()};
    lab.putProcedure("Short", steps);
    lab.switchOn(speed);
    archiveShortTest("Old");
    open(channel);
    pickArchived("Old.007");
    EXPECT_EQ(textOf("StepSpinEdit") + ' ' + textOf("StepTimeEdit"), "1 00:00:10.000");

    steps.insert(steps.end() - 1, timed(discharge("3"), "0:0:20", "004"));
    lab.putProcedure("Short", steps);
    choose(waitingProcedure + ".000");
    choose("Short.000");
    click("StartBtn");
    const auto points = pointsAtEnd();
    EXPECT_EQ(stepsOf(points), "1:C1 3:D3");
    EXPECT_NEAR(points.back().TestTime, 30, 1);
}

TEST_F(Road, AStepOfASubroutineLeavesNoTimeToThatOfItsCaller)
{
    settings().Advanced_Start_Screen = 2;
    lab.putProcedure("Caller", {Step("SubRout ", "", waitingProcedure.toLatin1().constData()),
                                timed(discharge("2"), "0:0:10", "003"), endStep()});
    lab.switchOn(speed);
    lab.startTest({channel}, "Caller", "Old");
    runUntilCharging(0.5);
    suspendChannel(channel);
    ASSERT_TRUE(lab.reaches(channel, Suspended));
    dll::ResetChan(channel);
    ASSERT_TRUE(lab.reaches(channel, Available));
    open(channel);
    pickArchived("Old.007");
    EXPECT_NE(textOf("StepTimeEdit"), "00:00:00.000");
    choose("Caller.000");
    EXPECT_EQ(textOf("StepSpinEdit") + ' ' + textOf("StepTimeEdit"), "2 00:00:00.000");
}

class RoadIntoAnotherLoop : public Road, public testing::WithParamInterface<bool>
{
};

// It made as many as the loop that the test was in had left.
TEST_P(RoadIntoAnotherLoop, MakesAllOfItsPasses)
{
    const bool jumps = GetParam();
    settings().Advanced_Start_Screen = 2;
    lab.putProcedure("Loops", {Step("  Do 1  "), timed(charge("1"), "0:0:10", "003"),
                               Step(" Loop 1 ").end("Loop Cnt", " = ", "20", "004"), Step("  Do 1  "),
                               timed(discharge("2"), "0:0:10", "006"),
                               Step(" Loop 1 ").end("Loop Cnt", " = ", "3", "007"), endStep()});
    lab.switchOn(speed);
    lab.startTest({channel}, "Loops", "Old");
    ASSERT_TRUE(lab.runUntil([] { return state().status[channel].loopcount[0] > 0; }));
    if (jumps) {
        openJump(channel);
    } else {
        suspendChannel(channel);
        ASSERT_TRUE(lab.reaches(channel, Suspended));
        dll::ResetChan(channel);
        ASSERT_TRUE(lab.reaches(channel, Available));
        open(channel);
        pickArchived("Old.007");
    }
    clickCell("AdvProcGrid", 4);
    click(jumps ? "JumpBtn" : "StartBtn");
    const auto endsPass = [](const formats::TTimeData &point) {
        return point.StepNum == 5 && point.EndCode == 129;
    };
    EXPECT_EQ(std::ranges::count_if(pointsAtEnd(), endsPass), 3);
}

INSTANTIATE_TEST_SUITE_P(, RoadIntoAnotherLoop, testing::Bool());

// The chamber controller only seems to run.
TEST_F(Road, AnArchivedTestIsSentToNoOtherChamberUnasked)
{
    const auto controller = must(platform::InstanceLock::tryAcquire(records::evControllerLock));
    putFile(sample::sysPath + "\\EVType23.ini", "[General_Settings]\r\nMaxChambers=2\r\n");
    settings().Advanced_Start_Screen = 2;
    lab.switchOn(speed);
    archiveShortTest("Old");
    QByteArray file = contentOf(archiveFolder + "Old.007");
    file[offsetof(records::HeaderType, EVChamberNum)] = 1;
    file[offsetof(records::HeaderType, SubLvl)] = 1;
    putFile(archiveFolder + "Old.007", file);
    settings().Environmental_Chamber = 23;
    catchRequests();
    open(channel);
    pickArchived("Old.007");
    EXPECT_EQ(textOf("EVCombo"), "Chamber  1") << "only the caller has a chamber step";
    lab.putProcedure("Short", {Step("EnvChmbr"), charge("1"), endStep()});

    for (const char *chosen : {"Chamber  1", ""}) {
        open(channel);
        pickArchived("Old.007");
        EXPECT_EQ(textOf("EVCombo"), chosen);
        state().positions[2].EVchamber = 1; // so that only the other one is offered
    }
    enter("EVCombo", "Chamber  2");
    told();
    lab.user->willAnswer(platform::Button::No);
    click("StartBtn");
    EXPECT_THAT(told().join(u'|').toStdString(), HasSubstr("chamber 1"));
    EXPECT_TRUE(requests.empty());
}

TEST_F(Road, TheTimeOnTheShelfIsAddedWhenAskedFor)
{
    settings().Advanced_Start_Screen = 2;
    lab.switchOn(speed);
    archiveShortTest("Old");
    QByteArray file = contentOf(archiveFolder + "Old.007");
    const double yesterday = platform::now() - 1;
    std::memcpy(file.end() - sizeof(records::dtType), &yesterday, sizeof yesterday);
    putFile(archiveFolder + "Old.007", file);

    open(channel);
    pickArchived("Old.007");
    onceOpen("DispRecordsForm", [](QWidget &form) {
        test::click(form, "ShelfTimeCheck");
        test::click(form, "OKBtn");
    });
    click("RemLastRecsBtn");
    click("StartBtn");
    EXPECT_NEAR(pointsAtEnd().back().TestTime, 24 * 3600 + 20, 60);
}

TEST_F(Road, AnArchivedTestOfARegimeTellsThatOnlyItsProcedureGoesOn)
{
    settings().Advanced_Start_Screen = 2;
    lab.switchOn(speed);
    archiveShortTest("Old");
    QByteArray file = contentOf(archiveFolder + "Old.007");
    file[offsetof(records::HeaderType, RegimePos)] = 1;
    putFile(archiveFolder + "Old.007", file);
    open(channel);
    pickArchived("Old.007");
    EXPECT_THAT(told().join(u'|').toStdString(), HasSubstr("regime"));
}

TEST_F(Road, ANewTestTakesItsCountersFromAnArchivedOne)
{
    settings().Advanced_Start_Screen = 2;
    lab.switchOn(speed);
    archiveShortTest("A.B");
    putFile(archiveFolder + "Torn.001", "no data file");
    const StandIn refresh(dll::LoadSettingsFromVB, [](int, auto) { return records::wordTrue; });
    open(channel);
    pickArchived("Torn.001");
    EXPECT_THAT(told().join(u'|').toStdString(), HasSubstr("is damaged"));
    EXPECT_FALSE(child<QCheckBox>(dialog(), "StartArchTestCheck").isChecked());

    pickArchived("A.B.007", "GetInitDataBtn");
    EXPECT_THAT((QStringList{textOf("ProcEdit"), textOf("TestFileNameEdit"), textOf("StepSpinEdit")}),
                ElementsAre("Short.000", "A.B", "2"));
    EXPECT_TRUE(textOf("TestTimeEdit").startsWith("00:00:20.") && shows("UseSMBRefreshCB"));
    lookAt(dialog(), "advanced");
    enter("TestFileNameEdit", "New");
    click("StartBtn");
    EXPECT_GE(pointsAtEnd().at(0).TestTime, 20);
}

} // namespace
