#include "engine/customer/tests/customerbench.h"
#include "engine/customer/vesk/cycle.h"
#include "engine/customer/vesk/screen.h"
#include "engine/start/channel/underway.h"
#include "passwords/passwords.h"
#include "platform/files/inifile.h"
#include "records/position.h"
#include "records/vocabulary.h"
#include "testing/bench/waveform.h"
#include "testing/windows/scan.h"

#include <QLabel>
#include <QLineEdit>
#include <QProcess>
#include <QPushButton>
#include <QTableView>
#include <QTest>

using namespace engine;
using namespace engine::customer::vesk;
using namespace test;
using enum records::ChannelState;
using platform::findFiles;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

const QString setupFile = Bench::sysPath + "\\VESKSetup.ini",
              statusFile = Bench::sysPath + "\\VESKStatus.ini",
              configFile = Bench::sysPath + "\\VESKTestConfig.cfg";
const QString archive = Bench::sysPath + "\\Archive", active = Bench::sysPath + "\\Active";

struct Vesk : testing::Test {
    explicit Vesk(int channels = 8) : tester(linkedApi(), {.channels = channels, .auxBoards = 1})
    {
        tester.settings.Special_GUI = records::VeskGui;
        putFile(setupFile, "[General]\nTesterNumber=7\nBarcodeWaitTime=50\nPassword=c2VjcmV0AA==\n");
        putFile(configFile,
                "Heading\nS1\tScreen.000\tscan\t1\tAPPROVED\tKANBAN\nG1\tScreen.000\tLOT\t0\tAPPROVED\n"
                "Draft\tScreen.000\tSCAN\t0\n");
        putProcedure(Tester::procedureFile("Screen.000"), "Screening of cells",
                     {noted(lasting(rest(), "0:0:1", "002"), "CALC::VOLTAGE(3.5,3.7,all,J4)"),
                      noted(lasting(charge("1"), "0:0:1", "003"), "CALC::ESR ( 0 , 60 , all , T ) DIGITAL_1"),
                      lasting(rest(), "0:0:1", "004"), endStep()});
    }

    void switchOn()
    {
        tester.switchOn();
        screenTick();
        screen = &windowOnceOpen("TVESKForm");
    }

    void connectBoards()
    {
        tester.addBoard(Bench::Transport::Udp, 2).with([](simulator::Board &board) {
            board.readSteadily();
            board.channel(2).cell.charge = 0.2;
        });
        outputs = &tester.addAuxBoard();
    }

    static void scan(QWidget &window, const QString &code, const std::function<bool()> &isTaken)
    {
        QTest::keyClicks(window.focusWidget(), code);
        press(window, Qt::Key_Return);
        ASSERT_TRUE(eventually(isTaken)) << code.toStdString();
    }

    static void scanField(QWidget &window, const QString &code)
    {
        scan(window, code, [&, field = window.focusWidget()] { return window.focusWidget() != field; });
    }

    void scanCell(int channel, const QString &code)
    {
        scan(*screen, code, [&] { return station().VESKTestData[channel].TrackingNo == code; });
    }

    void begin(const QString &script)
    {
        must(StartLOT(station(), {.PartNo = script, .LOTID = "P", .TestProc = "Screen.000"}));
        screenTick();
    }

    void logIn(const char *button, const QString &password)
    {
        type(*screen, "PWEdit", password);
        click(*screen, button);
    }

    static QString xpath(const QString &file, const QString &expression)
    {
        QProcess xmllint;
        xmllint.start("xmllint", {"--xpath", expression, platform::nativePath(file)});
        xmllint.waitForFinished();
        return (xmllint.readAllStandardOutput() + xmllint.readAllStandardError()).trimmed();
    }

    Tester tester;
    simulator::SimulatedAuxBoard *outputs = nullptr;
    QWidget *screen = nullptr;
};

TEST_F(Vesk, AWholeKanbanByScanner)
{
    connectBoards();
    switchOn();
    EXPECT_EQ(screen->windowTitle(), "VESK Tester No. 07. TvkTest32 version 3.3.211");
    EXPECT_EQ(tester.windowRequest, 3);
    click(*screen, "LOTBtn");
    QWidget &dialog = windowOnceOpen("TVESKStartLOTForm");
    scanField(dialog, "s1");
    scanField(dialog, "R&D <4>");
    lookAt(dialog);
    scanField(dialog, "K12");
    press(dialog, Qt::Key_Return);
    ASSERT_TRUE(station().hasKanban());

    auto &grid = child<widgets::TileGrid>(*screen, "ChanGrid");
    grid.setCurrentTile(1);
    click(*screen, "MarkDisabled");
    grid.setCurrentTile(0);
    scanCell(0, "GOOD1");
    scanCell(2, "FLAT2");
    press(*screen, Qt::Key_Escape);
    press(*screen, Qt::Key_Return);
    ASSERT_TRUE(tester.reaches(0, Completed) && tester.reaches(2, Completed));
    EXPECT_TRUE(eventually([&] {
        return outputs->with([](auto &board) {
            return board.groupOutputs[1] == std::array<quint8, 4>{3, 0, 1, 0};
        });
    }));
    EXPECT_TRUE(tileText(*screen, "ChanGrid", 0)
                    .startsWith("1|PASS|Tracking #|GOOD1|Step 4: End|Test time: 00:00:03"));
    EXPECT_EQ(child<QPushButton>(*screen, "TestBtn").text(), "TEST\nCOMPLETED\nClick to\nCLEAR");
    lookAt(*screen);
    click(*screen, "LOTBtn");
    EXPECT_THAT(tester.user.seen(), ElementsAre("All channels must be available to END a KANBAN."));

    const QString name = child<QLineEdit>(*screen, "SumRepEdit").text();
    click(*screen, "TestBtn");
    const QString summary = archive + "\\XML\\" + name;
    EXPECT_EQ(xpath(summary, "concat(//Part_Num,'|',//KANBAN,'|',//Tester_Num,'|',count(//Cell))"),
              "R&D <4>|K12|07|2");
    EXPECT_EQ(xpath(summary, "//Pass_Fail/text()|//Failing_Test/text()|//Test_Site/text()"),
              "PASS\nnone\n01\nFAIL\nVOLTAGE\n03");
    EXPECT_EQ(xpath(summary, "concat(//VOLTAGE,'|',round(substring-before(//ESR,' ')),'|',//SD_LKG)"),
              "3.6000 V|50|Not Tested");
    EXPECT_THAT(findFiles("C:\\Trevik\\A", "*") + findFiles("C:\\Trevik\\B", "*"), ElementsAre(name));
    EXPECT_THAT(findFiles(LotDataFolder(station()), "*"), ElementsAre("T07_FLAT2.003", "T07_GOOD1.001"));
    expectNoGaps(Tester::pointsIn(archive + "\\T07_GOOD1.001"));
    EXPECT_THAT(findFiles(archive + "\\TestPro", "*"), ElementsAre("T07_FLAT2.503", "T07_GOOD1.501"));
    EXPECT_THAT(findFiles(active, "*"), IsEmpty());
    EXPECT_THAT(contentOf(statusFile).toStdString(), HasSubstr("Chan002=1"));

    station().VESKTestData[0].TrackingNo = "GOOD1";
    click(*screen, "TestBtn");
    EXPECT_EQ(tester.positions[0].Stat, Available) << "so soon after a stop";
    must(StartTests(station()));
    EXPECT_EQ(platform::trimmedText(tester.positions[0].DataFileName), "T07_GOOD1(1).001");
    must(FinishTest(station()));
    click(*screen, "LOTBtn");
    EXPECT_FALSE(child(*screen, "TestBtn").isEnabled());
}

TEST_F(Vesk, ATestOfBeforeARestartHasNotPassed)
{
    switchOn();
    tester.positions[0].Stat = Completed;
    screenTick();
    EXPECT_TRUE(tileText(*screen, "ChanGrid", 0).startsWith("1|Completed|"));
    EXPECT_EQ(station().VESKTestData[0].OutB, 0);
}

TEST_F(Vesk, ARunningTestKeepsItsOutputsAcrossARestart)
{
    connectBoards();
    putProcedure(
        Tester::procedureFile("Screen.000"), "",
        {noted(lasting(rest(), "0:0:1", "002"), "DIGITAL_1"), lasting(rest(), "1:0:0", "003"), endStep()});
    switchOn();
    begin("G1");
    must(markChannels(station(), {1, 2, 3, 4, 5, 6, 7}, Mark::Empty));
    must(StartTests(station()));
    const auto output = [&] { return +outputs->with([](auto &board) { return board.groupOutputs[1][0]; }); };
    ASSERT_TRUE(eventually([&] { return tester.status[0].Step == 1 && output() == 1; }));
    tester.restart();
    screenTick();
    begin("G1");
    screenTick();
    screenTick();
    EXPECT_EQ(output(), 1);
}

TEST_F(Vesk, ATestFromTheMainWindowIsNotJudgedByTheOneBefore)
{
    connectBoards();
    switchOn();
    tester.start({noted(lasting(rest(), "0:0:1", "002"), "CALC::VOLTAGE(4,5,all,)"), endStep()}, {0});
    ASSERT_TRUE(tester.reaches(0, Completed));
    EXPECT_EQ(station().VESKTestData[0].Fail, "VOLTAGE");
    tester.engine->ResetChan(0);
    ASSERT_TRUE(tester.reaches(0, Available));
    must(platform::removeFile(archive + "\\Cell.001"));
    must(platform::removeFile(archive + "\\TestPro\\Cell.501"));
    tester.start({lasting(rest(), "0:0:1", "002"), lasting(rest(), "0:0:1", "003"),
                  noted(lasting(rest(), "1:0:0", "004"), "CALC::VOLTAGE(4,5,all,T)"), endStep()},
                 {0});
    EXPECT_TRUE(eventually([&] { return tester.status[0].Step == 2; })) << "one further than the test before";
    EXPECT_EQ(station().VESKTestData[0].Fail, "");
}

TEST_F(Vesk, AFailureStopsTheChannelOrSendsItOn)
{
    connectBoards();
    switchOn();
    begin("G1");
    for (const auto &[note, outcome] :
         {std::pair("CALC::VOLTAGE(4,5,all,T)", Suspended), {"CALC::VOLTAGE(4,5,all,J3)", Completed}}) {
        putProcedure(
            Tester::procedureFile("Screen.000"), "",
            {noted(lasting(rest(), "0:0:1", "002"), note), lasting(rest(), "1:0:0", "003"), endStep()});
        must(markChannels(station(), {0, 1, 2, 3, 4, 5, 6}, Mark::Empty));
        must(StartTests(station()));
        ASSERT_TRUE(tester.reaches(7, outcome)) << note;
        EXPECT_TRUE(TestFinished(station()));
        must(FinishTest(station()));
    }
}

TEST_F(Vesk, AWaveformsLevelsAreNotJudgedAsSteps)
{
    connectBoards();
    switchOn();
    putWaveform("Drive", staircase(8));
    tester.start({lasting(rest(), "0:0:1", "002"), Step("ZodeZaro", "", "Drive"),
                  noted(lasting(rest(), "1:0:0", "004"), "CALC::VOLTAGE(4,5,all,J4)"), endStep()},
                 {0});
    EXPECT_TRUE(eventually([&] { return tester.status[0].Step == 2; }));
    EXPECT_EQ(station().VESKTestData[0].Fail, "");
}

TEST_F(Vesk, AStopThatIsClickedDuringAStartFollowsIt)
{
    connectBoards();
    switchOn();
    begin("G1");
    must(markChannels(station(), {1, 2, 3, 4, 5, 6, 7}, Mark::Empty));
    click(*screen, "TestBtn");
    {
        const start::UnderWay boardIsBeingLoaded;
        click(*screen, "TestBtn");
        EXPECT_FALSE(AllChannelsAvailable());
    }
    EXPECT_TRUE(eventually(AllChannelsAvailable));
    EXPECT_EQ(xpath(archive + "\\XML\\" + findFiles(archive + "\\XML", "*").value(0), "string(//Pass_Fail)"),
              "INCOMPLETE");
}

TEST_F(Vesk, NeitherTheNextScanNorASecondClickEndsTheTests)
{
    putProcedure(Tester::procedureFile("Screen.000"), "", {lasting(rest(), "9:0:0", "002"), endStep()});
    connectBoards();
    switchOn();
    begin("S1");
    station().VESKTestData[0].TrackingNo = "GOOD1";
    click(*screen, "TestBtn");
    QTest::lastMouseTimestamp -= 400; // twice, as fast as a double click
    click(*screen, "TestBtn");
    ASSERT_TRUE(tester.reaches(0, Active));
    child(*screen, "TestBtn").setFocus();
    test::scan(*screen, "NEXT 7\r", 5);
    processEventsFor(std::chrono::milliseconds(500));
    EXPECT_EQ(tester.positions[0].Stat, Active);
    test::scan(*screen, "\r");
    EXPECT_TRUE(eventually([&] { return tester.positions[0].Stat != Active; }));
}

TEST_F(Vesk, WhoeverClicksOnBehindTheStartEndsTheTestsAndStartsNone)
{
    putProcedure(Tester::procedureFile("Screen.000"), "", {lasting(rest(), "9:0:0", "002"), endStep()});
    connectBoards();
    switchOn();
    begin("G1"); // whose cells need no numbers
    // Twice a second.
    const auto clickSteadily = [this](int pressedMs) {
        QTest::mousePress(&child(*screen, "TestBtn"), Qt::LeftButton);
        QTest::lastMouseTimestamp += pressedMs;
        QTest::mouseRelease(&child(*screen, "TestBtn"), Qt::LeftButton);
        QTest::lastMouseTimestamp += 500 - pressedMs - QTest::mouseDoubleClickInterval;
    };
    clickSteadily(120);
    ASSERT_TRUE(tester.reaches(0, Active));
    clickSteadily(120);
    clickSteadily(120);
    EXPECT_TRUE(eventually(AllChannelsAvailable));
    for (int seconds = 0; seconds < 6; ++seconds) {
        for (const int pressedMs : {60, 120}) // the first ones come later than a double click's
            clickSteadily(pressedMs);
        screenTick();
        EXPECT_TRUE(AllChannelsAvailable()) << seconds;
    }
    for (int seconds = 0; seconds < 3; ++seconds)
        screenTick();
    QTest::lastMouseTimestamp += 3000;
    click(*screen, "TestBtn");
    EXPECT_FALSE(AllChannelsAvailable()) << "behind a pause";
}

TEST_F(Vesk, ADoubleEnterOnStartDoesNotEndTheTests)
{
    putProcedure(Tester::procedureFile("Screen.000"), "", {lasting(rest(), "9:0:0", "002"), endStep()});
    connectBoards();
    switchOn();
    begin("S1");
    station().VESKTestData[0].TrackingNo = "GOOD1";
    child(*screen, "TestBtn").setFocus();
    QTest::keyClick(screen->windowHandle(), Qt::Key_Return);
    const int interval = QApplication::doubleClickInterval();
    QApplication::setDoubleClickInterval(60'000); // the first half may have kept the program busy for a while
    QTest::keyClick(screen->windowHandle(), Qt::Key_Return);
    QApplication::setDoubleClickInterval(interval);
    EXPECT_TRUE(tester.reaches(0, Active));
}

TEST_F(Vesk, ACellsNumberGoesToNoHolderThatIsMarked)
{
    connectBoards();
    switchOn();
    begin("S1");
    auto &grid = child<widgets::TileGrid>(*screen, "ChanGrid");
    grid.setFocus();
    grid.setCurrentTile(2);
    click(*screen, "MarkDisabled");
    scanCell(3, "CELL4");
    EXPECT_EQ(station().VESKTestData[2].TrackingNo, "");
    EXPECT_EQ(grid.currentTile(), 4);
}

TEST_F(Vesk, TheNextCellsAreScannedRightBehindAClear)
{
    connectBoards();
    switchOn();
    begin("S1");
    station().VESKTestData[0].TrackingNo = "GOOD1";
    click(*screen, "TestBtn");
    ASSERT_TRUE(tester.reaches(0, Completed));
    click(*screen, "TestBtn");
    ASSERT_TRUE(AllChannelsAvailable());
    test::scan(*screen, "GOOD2");
    EXPECT_TRUE(eventually([] { return station().VESKTestData[0].TrackingNo == "GOOD2"; }));
}

TEST_F(Vesk, ANumberIsKeptAlsoWhenAClickFollowsItsScanAtOnce)
{
    connectBoards();
    putFile(setupFile, "[General]\nBarcodeWaitTime=1000\n");
    switchOn();
    begin("S1");
    auto &grid = child<widgets::TileGrid>(*screen, "ChanGrid");
    grid.setFocus();
    grid.setCurrentTile(2);
    test::scan(*screen, "CELL3");
    QTest::mouseClick(grid.viewport(), Qt::RightButton, {},
                      grid.visualRect(grid.model()->index(0, 2)).center());
    click(*screen, "MarkDisabled");
    scanCell(3, "CELL4");
    EXPECT_EQ(station().VESKTestData[2].TrackingNo, "CELL3");
    EXPECT_TRUE(station().VESKTestData[2].Bad);
    test::scan(*screen, "CELL5");
    click(*screen, "TestBtn");
    EXPECT_EQ(station().VESKTestData[4].TrackingNo, "CELL5");
    EXPECT_FALSE(AllChannelsAvailable());
}

TEST_F(Vesk, AnArrowRightBehindAScanLeavesTheNumberToItsHolder)
{
    connectBoards();
    putFile(setupFile, "[General]\nBarcodeWaitTime=1000\n");
    switchOn();
    begin("S1");
    auto &grid = child<widgets::TileGrid>(*screen, "ChanGrid");
    grid.setFocus();
    grid.setCurrentTile(2);
    test::scan(*screen, "CELL3");
    QTest::keyClick(screen->windowHandle(), Qt::Key_Right);
    EXPECT_EQ(grid.currentTile(), 3);
    test::scan(*screen, "CELL4");
    QTest::keyClick(screen->windowHandle(), Qt::Key_Down); // there is no other row
    EXPECT_TRUE(eventually([&] { return grid.currentTile() == 4; }));
    click(*screen, "MarkDisabled");
    test::scan(*screen, "CELL6");
    QTest::keyClick(screen->windowHandle(), Qt::Key_Right);
    EXPECT_EQ(grid.currentTile(), 6) << "A marked holder passes its number on.";
    const auto &cells = station().VESKTestData;
    EXPECT_THAT((std::array{cells[2].TrackingNo, cells[3].TrackingNo, cells[5].TrackingNo}),
                ElementsAre("CELL3", "CELL4", "CELL6"));
}

TEST_F(Vesk, AKanbanHasItsNumbersAlsoWhenClicksFollowTheirScansAtOnce)
{
    switchOn();
    click(*screen, "LOTBtn");
    QWidget &window = windowOnceOpen("TVESKStartLOTForm");
    for (const auto &[code, next] :
         {std::pair("S1", "LOTEdit"), {"P1", "ProcDescEdit"}, {"K1", "StartBtn"}}) {
        test::scan(window, code);
        QWidget &clicked = child(window, next);
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {},
                          clicked.mapTo(&window, clicked.rect().center()));
    }
    const Kanban &kanban = station().ActiveLOT;
    EXPECT_THAT((std::array{kanban.PartNo, kanban.LOTID, kanban.KanbanName}), ElementsAre("S1", "P1", "K1"));
}

// The first key of each scan comes before the end of the last one has been noticed.
TEST_F(Vesk, AKanbanHasItsWholeNumbersAlsoWhenTheProgramIsHeldUpBetweenTheScans)
{
    switchOn();
    click(*screen, "LOTBtn");
    QWidget &window = windowOnceOpen("TVESKStartLOTForm");
    test::scanSeveral(window, {"S1", "P12", "K12"}, 0, 600);
    EXPECT_TRUE(eventually([&] { return window.focusWidget()->objectName() == "StartBtn"; }));
    const auto textOf = [&](const char *name) { return child<QLineEdit>(window, name).text(); };
    EXPECT_THAT((std::array{textOf("PartNoEdit"), textOf("LOTEdit"), textOf("ProcDescEdit")}),
                ElementsAre("S1", "P12", "K12"));
}

TEST_F(Vesk, NeitherACellsNumberNorTheRestOfAPartNumberBeginsAKanban)
{
    switchOn();
    click(*screen, "LOTBtn");
    QWidget &window = windowOnceOpen("TVESKStartLOTForm");
    for (const char *code : {"S1", "P1", "K1"})
        scanField(window, code);
    ASSERT_EQ(window.focusWidget()->objectName(), "StartBtn");
    test::scan(window, "CELL 1\r", 5);
    EXPECT_FALSE(station().hasKanban());
    processEventsFor(std::chrono::milliseconds(600));
    test::scan(window, "1108\r", 200); // typed with pauses, a second long
    EXPECT_FALSE(station().hasKanban());
    processEventsFor(std::chrono::milliseconds(1600));
    test::scan(window, "\r"); // by hand
    EXPECT_TRUE(station().hasKanban());
}

TEST_F(Vesk, ABackspaceTakesBackOneLetterOfAKanbansNumber)
{
    switchOn();
    click(*screen, "LOTBtn");
    QWidget &window = windowOnceOpen("TVESKStartLOTForm");
    test::scan(window, "G12\b", 150);
    EXPECT_TRUE(eventually([&] { return window.focusWidget()->objectName() == "LOTEdit"; }));
    EXPECT_EQ(child<QLineEdit>(window, "PartNoEdit").text(), "G1");
}

TEST_F(Vesk, ANoteSetsTheWholeOutputByte)
{
    connectBoards();
    putFile(setupFile, "[General]\nDigOutOption=1\n");
    putProcedure(Tester::procedureFile("Screen.000"), "",
                 {noted(lasting(rest(), "1:0:0", "002"), "Relays DIGITAL_A6"), endStep()});
    switchOn();
    begin("G1");
    must(markChannels(station(), {0, 1, 2, 3, 4, 6, 7}, Mark::Empty));
    must(StartTests(station()));
    EXPECT_TRUE(eventually([&] {
        return outputs->with([](auto &board) {
            return board.groupOutputs[2] == std::array<quint8, 4>{0, 0xA6, 0, 0};
        });
    }));
}

TEST_F(Vesk, NeitherResultsNorDataAreLostToFoldersThatCannotBeWritten)
{
    connectBoards();
    putFile(setupFile, "[General]\nNoArchiveFile=1\nXMLPath=C:\\Share\n");
    putFile(statusFile, "[General]\nStartCount=41\n");
    switchOn();
    begin("G1");
    putFile(archive + "\\XML", "in the way");
    putFile(LotDataFolder(station()), "in the way");
    must(markChannels(station(), {1, 3, 4, 5, 6, 7}, Mark::Empty));
    click(*screen, "TestBtn");
    ASSERT_TRUE(tester.reaches(2, Completed));

    const QString summary = archive + "\\XML\\" + station().summaryName;
    EXPECT_THAT(FinishTest(station()).error().toStdString(), HasSubstr("keep their results"));
    EXPECT_TRUE(eventually([&] { return tester.positions[0].Stat != Active; }));
    must(platform::removeFile(archive + "\\XML"));
    putFile("C:\\Share\\A", ""); // which was out of reach when the program began
    putFile("C:\\Share\\B", "");
    EXPECT_THAT(FinishTest(station()).error().toStdString(), HasSubstr("exchange folder"));
    EXPECT_EQ(xpath(summary, "concat(//Cell[2]/Tracking_Num,//Cell[2]/Pass_Fail)"), "LOT0000423FAIL");
    EXPECT_TRUE(AllChannelsAvailable());
    EXPECT_THAT(findFiles(active, "*"), ElementsAre("T00_LOT0000421.001", "T00_LOT0000423.003"));
    EXPECT_EQ(tester.countEvents(1, 546), 2);
    EXPECT_THAT(StartTests(station()).error().toStdString(), HasSubstr("stuck in the Active folder"));
}

TEST_F(Vesk, NumbersThatCannotNameAFileStartNothing)
{
    connectBoards();
    switchOn();
    EXPECT_FALSE(StartLOT(station(), {.PartNo = "S1", .LOTID = "P", .KanbanName = "..\\Up"}));
    begin("S1");
    auto &cells = station().VESKTestData;
    cells[0].TrackingNo = "A1";
    cells[1].TrackingNo = "..\\A2";
    EXPECT_THAT(StartTests(station()).error().toStdString(), HasSubstr("..\\A2"));
    cells[1].TrackingNo = QString(300, u'9');
    cells[2].TrackingNo = "A3";
    cells[0].Empty = true;
    must(StartTests(station()));
    EXPECT_EQ(std::pair(tester.positions[1].Stat, tester.positions[2].Stat), std::pair(Available, Start));

    must(FinishTest(station()));
    cells[0].TrackingNo = cells[5].TrackingNo = "Twin";
    EXPECT_EQ(StartTests(station()).error(), "The entered TRACKING #s are not unique.");
    EXPECT_EQ(cells[5].TrackingNo, "");
}

TEST_F(Vesk, ProductionRunsOnlyWhatIsReleased)
{
    putProcedure(Tester::procedureFile(" Screen.000"), "", {endStep()});
    putFile(configFile, contentOf(configFile) + "Blank\t Screen.000\tLOT\t0\tAPPROVED\n");
    switchOn();
    logIn("AdmLoginBtn", " secret ");
    click(*screen, "LOTBtn");
    QWidget &dialog = windowOnceOpen("TVESKStartLOTForm");
    scanField(dialog, "Draft");
    EXPECT_EQ(child<QLineEdit>(dialog, "ProcEdit").text(), "Screen.000");
    click(*screen, "EngLoginBtn");
    click(dialog, "StartBtn");
    EXPECT_THAT(lastMessage(tester), HasSubstr("associated with a test procedure"));

    child(dialog, "PartNoEdit").setFocus();
    scanField(dialog, "Blank");
    click(dialog, "StartBtn");
    EXPECT_THAT(lastMessage(tester), HasSubstr("\" Screen\" begins or ends with a blank"));

    child(dialog, "PartNoEdit").setFocus();
    scanField(dialog, "G1");
    click(dialog, "StartBtn");
    EXPECT_EQ(std::pair(station().ActiveLOT.LOTID, station().ActiveLOT.KanbanName),
              std::pair(QString("NoPart#"), QString("No-Kanban")));
}

TEST_F(Vesk, PasswordsOpenTheirCommandsAndAreKeptHashed)
{
    switchOn();
    const auto stored = [](const char16_t *key) {
        return must(platform::IniFile::load(setupFile)).readString(u"General", key);
    };
    EXPECT_TRUE(passwords::isHashed(stored(u"Password")));
    logIn("EngLoginBtn", "");
    EXPECT_TRUE(station().isInProduction()) << "no default is installed";
    putFile(Bench::sysPath + "\\System.ini", "[Passwords]\nVESKEngineering=first\n");

    logIn("AdmLoginBtn", "secret");
    lookAt(*screen, "TVESKForm-administrator");
    click(*screen, "SetEngPWBtn");
    QWidget &dialog = windowOnceOpen("TVESKPWForm");
    lookAt(dialog);
    for (const auto &[present, next, again] : {std::tuple("secret", "abc", "abc"),
                                               {"first", "abc", "abd"},
                                               {"first", "ab ", "ab"},
                                               {"first", "abc", " abc"}}) {
        type(dialog, "PresentPWEdit", present);
        type(dialog, "NewPWEdit", next);
        type(dialog, "RepNewPWEdit", again);
        click(dialog, "OKBtn");
    }
    EXPECT_THAT(tester.user.seen(),
                ElementsAre("Wrong password", "The new password is not repeated correctly",
                            "The new password is too short"));
    EXPECT_TRUE(station().isInProduction());
    EXPECT_TRUE(passwords::isHashed(stored(u"EngPassword")));
    logIn("EngLoginBtn", "abc");
    EXPECT_EQ(std::pair(child(*screen, "TestConfigBtn").isEnabled(), child(*screen, "DigOutBtn").isEnabled()),
              std::pair(true, false));
}

TEST_F(Vesk, TheConfigurationIsEditedAsFarAsTheRoleMay)
{
    switchOn();
    const auto open = [&](Mode role) -> QWidget & {
        station().AdminMode = role;
        screenTick();
        click(*screen, "TestConfigBtn");
        return windowOnceOpen("TVESKTestConfForm");
    };
    const auto set = [](QWidget &window, int row, int column, const char *text) {
        QAbstractItemModel &grid = *child<QTableView>(window, "SetupGrid").model();
        return grid.setData(grid.index(row, column), text);
    };
    QWidget &engineers = open(Mode::Engineering);
    EXPECT_EQ(std::tuple(set(engineers, 0, 2, "X"), set(engineers, 2, 5, "YES"), set(engineers, 2, 2, "X")),
              std::tuple(false, false, true));
    click(engineers, "CancelBtn");

    QWidget &window = open(Mode::Administrator);
    click(window, "DelBtn");
    click(window, "AddBtn");
    set(window, 2, 0, " g1");
    lookAt(window);
    click(window, "OKBtn");
    EXPECT_EQ(lastMessage(tester), "The Part No is not unique.");
    set(window, 2, 0, "New");
    click(window, "MovUpBtn");
    click(window, "OKBtn");
    EXPECT_EQ(contentOf(configFile),
              "Part No\tTest Procedure\tTracking No Source\tLayout\r\nG1\tScreen.000\tLOT\t0\tAPPROVED\t\r\n"
              "New\t\t\t-1\t\t\r\nDraft\tScreen.000\tSCAN\t0\t\t\r\n");
}

TEST_F(Vesk, TheAdministratorForcesOutputsAndSavesTheResults)
{
    connectBoards();
    switchOn();
    logIn("AdmLoginBtn", "secret");
    for (const char *answer : {"2", "1", "4", "8", "16"})
        tester.user.willAnswer(platform::Button::Ok, answer);
    click(*screen, "DigOutBtn");
    screenTick();
    screenTick();
    EXPECT_THAT(outputs->with([](auto &board) { return board.groupOutputs[2]; }), ElementsAre(1, 4, 8, 16));

    station().VESKTestData[0] = {.TrackingNo = "A1", .Fail = "ESR", .measured = {.ESR = {0.125, 2}}};
    station().VESKTestData[1].Bad = true;
    const FileAnswers answers({"C:\\Trevik\\results.csv"});
    click(*screen, "SaveXLSBtn");
    EXPECT_THAT(
        must(platform::readLines("C:\\Trevik\\results.csv")).first(5),
        ElementsAre(
            "Tracking "
            "#,VOLTAGE,AUX_V1,AUX_V2,AUX_V3,AUX_V4,CHG_CAP,DIS_CAP,AC_IMP,ESR,INJ_LKG,SD_LKG,Pass/Fail,FAIL "
            "TEST",
            ",(Volts),(Volts),(Volts),(Volts),(Volts),(Farads),(Farads),(mOHMs),(mOHMs),(uAmps),(uAmps),,",
            "A1,,,,,,,,,62.50000,,,INCOMPLETE,ESR", "Disabled,,,,,,,,,,,,,,,", ",,,,,,,,,,,,,,,"));
}

TEST_F(Vesk, DamagedFilesAreReportedAndLeftAlone)
{
    const QByteArray damage("[General]\n\0\0\1\2", 14);
    for (const QString &file : {setupFile, statusFile, configFile})
        putFile(file, damage);
    putFile(Bench::sysPath + "\\System.ini", "[Passwords]\nVESKAdministrator=first\n");
    switchOn();
    EXPECT_TRUE(eventually([&] { return tester.user.seen().filter("is damaged").size() == 3; }));
    logIn("AdmLoginBtn", "first");
    EXPECT_TRUE(station().isInProduction());
    begin("G1");
    EXPECT_FALSE(StartTests(station())) << "its tracking numbers may have been given before";
    for (const QString &file : {setupFile, statusFile, configFile})
        EXPECT_EQ(contentOf(file), damage);
}

struct VeskOnFourChannels : Vesk {
    VeskOnFourChannels() : Vesk(4) {}
};

TEST_F(VeskOnFourChannels, BeginsNoKanban)
{
    switchOn();
    EXPECT_FALSE(StartLOT(station(), {.PartNo = "G1", .LOTID = "P"}));
    EXPECT_TRUE(tileText(*screen, "ChanGrid", 7).startsWith("8|N/A"));
    EXPECT_EQ(tester.countEvents(0, 101), 0);
}

} // namespace
