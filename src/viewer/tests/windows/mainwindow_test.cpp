#include "formats/tests/ng/ngfile.h"
#include "platform/files/files.h"
#include "viewer/tests/windows/viewerfixture.h"

#include <QScrollBar>
#include <QSignalSpy>
#include <QTest>

using namespace test;
using platform::Button;
using testing::ElementsAre;

namespace {

TEST_F(Viewer, ShowsAFileAndMovesThroughIt)
{
    startWithCycles();
    EXPECT_EQ(text("StatusLabel"), "300 records; 300 data; 3 cycles; 13 columns; ");
    EXPECT_EQ(std::tuple(text("NameLabel"), text("ChLabel"), text("MaxVLabel")),
              std::tuple("Cell7", "12", "6.0 V"));
    EXPECT_EQ(std::tuple(text("ActivePanel"), text("TotalPanel"), window->windowTitle()),
              std::tuple("Test is Active", "Total Records: 300", "Data Scope 2 - Cell7.012"));

    choose("CyclePNext");
    EXPECT_EQ(std::tuple(selectedRecord(), grid().rowAt(0)), std::tuple("101", 90));
    lookAt(*window);
    choose("MDPrior");
    EXPECT_EQ(selectedRecord(), "100");
    grid().verticalScrollBar()->setValue(99);
    grid().verticalScrollBar()->triggerAction(QScrollBar::SliderSingleStepAdd);
    EXPECT_EQ(selectedRecord(), "111") << "the selection travels with the scroll bar";
    choose("IRangeNext");
    press(*window, Qt::Key_End);
    choose("StepNext");
    EXPECT_THAT(user.seen(), ElementsAre("Please select I Range in Options first.", "No Results Found"));

    onceOpen("AboutBox", [](QWidget &box) {
        lookAt(box);
        click(box, "OKBtn");
    });
    choose("mnuAbout");
}

TEST_F(Viewer, AnAutomaticRefreshTellsOnceOfALostFileAndNotAgainOfARefusedOne)
{
    startWithCycles(30);
    window->activateWindow();
    user.willAnswer(Button::Yes);
    user.willAnswer(Button::Ok, "5");
    choose("AutoRefresh1");
    must(platform::removeFile(active));
    auto &timer = child<QTimer>(*window, "AutoTimer");
    QSignalSpy ticks(&timer, &QTimer::timeout);
    timer.setInterval(10);
    ASSERT_TRUE(eventually([&] { return ticks.count() > 4; }));
    EXPECT_EQ(user.seen().size(), 3) << "two questions and the message";

    window->OpenFile(putFile("C:\\notes.012", "no data"));
    ticks.clear();
    ASSERT_TRUE(eventually([&] { return ticks.count() > 4; }));
    EXPECT_EQ(user.seen().size(), 4);
}

TEST_F(Viewer, FollowsItsTestToTheArchiveAndNoOther)
{
    startWithCycles(30);
    grid().selectRow(20);
    must(platform::removeFile(active));
    choose("Refresh1");
    EXPECT_THAT(user.seen(), ElementsAre("Cell7.012 no longer exists in Active or Archive folder."));

    putFile(system + "\\Archive\\Cell7.012", NgFile().points(1, 2));
    putFile(system + "\\Archive\\Cell7(1).012", cycle(file, 31, 40).bytes);
    choose("Refresh1");
    EXPECT_EQ(std::tuple(rows(), selectedRecord(), text("ActivePanel")),
              std::tuple(40, "21", "Test is NOT Active"));

    putFile(system + "\\Archive\\Cell7(1).012", NgFile().points(1, 3));
    choose("Refresh1");
    EXPECT_EQ(std::tuple(rows(), text("ProcLabel")), std::tuple(3, "Cycling.000"));
}

TEST_F(Viewer, StepsOnFromAFileThatItRefuses)
{
    putFile(system + "\\Active\\Cell8.013", "");
    putFile(system + "\\Active\\Cell1.014", file.bytes);
    startWithCycles(5);
    choose("Next1");
    EXPECT_EQ(std::tuple(rows(), text("NameLabel"), text("StatusLabel")), std::tuple(0, "", ""));
    choose("Next1");
    EXPECT_EQ(std::tuple(text("NameLabel"), cell(0, 1)), std::tuple("Cell1", "No Records Found.."));
    lookAt(*window, "empty");

    FileAnswers answers({"C:\\a.000", "C:\\a.txt"});
    choose("Open1");
    choose("Open1");
    EXPECT_EQ(answers.requests[0].start, system + "\\Active");
    EXPECT_THAT(user.seen(), ElementsAre("Data Scope can not open ASCII, Excel and txt file. Please open "
                                         "Trevik raw binary file or index file.",
                                         "This is a Trevik test procedure, please use a Trevik data file.",
                                         "This is not a Trevik data file."));
}

TEST_F(Viewer, TakesOnlyAProperRefreshInterval)
{
    startWithCycles(5);
    for (const auto &[typed, on] : {std::pair("7", true), {"4", false}, {"soon", false}}) {
        user.willAnswer(Button::Yes);
        user.willAnswer(Button::Ok, typed);
        choose("AutoRefresh1");
        EXPECT_EQ(child<QAction>(*window, "AutoRefresh1").isChecked(), on) << typed;
    }
    EXPECT_THAT(user.seen(),
                testing::IsSupersetOf({"5 is the smallest legal number.", "soon is not a valid number."}));
}

TEST_F(Viewer, ListsFindingsAndSurveysFilesForDevelopers)
{
    putFile(system + "\\Debug.ini", "[General]\r\nShowLostRec=1\r\nShowDevelopmentTab=1");
    start(putFile(active, cycle(cycle(file, 1, 40), 44, 90).bytes));
    EXPECT_THAT(user.seen(), ElementsAre("3 records out of 90 were missing"));
    QWidget &list = *openWindow("UnitTestForm");
    lookAt(list);
    auto &lines = child<QTableView>(list, "Memo1");
    QTest::mouseClick(lines.viewport(), Qt::LeftButton, {}, {20, 5});
    EXPECT_EQ(selectedRecord(), "44");
    choose("MissingRecordPrior");
    lookAt(*window, "missingRecords");

    putFile(active, file.add({.number = 91, .step = 5, .endCode = 193}).bytes);
    choose("mnuPowerLimit");
    EXPECT_EQ(lines.model()->index(1, 0).data().toString(), "Power Limit tolerance check complete");

    const QString other = putFile("C:\\Other.003", NgFile().points(1, 7));
    FileAnswers answers({active, other, "C:\\notes.txt"});
    onceOpen("SearchFilesForm", [&](QWidget &form) {
        click(form, "Add1");
        click(form, "Add1");
        auto &table = child<QTableView>(form, "Grid");
        for (int clicks = 0; clicks < 2; ++clicks) // by file name, descending
            QTest::mouseClick(table.horizontalHeader()->viewport(), Qt::LeftButton, {},
                              {table.columnViewportPosition(1) + 20, 5});
        lookAt(form);
        QTest::mouseClick(table.viewport(), Qt::LeftButton, {}, {20, 5});
        QTest::mouseDClick(table.viewport(), Qt::LeftButton, {}, {20, 5});
        const QByteArray programs = qgetenv("PATH");
        qputenv("PATH", "/nowhere");
        click(form, "Openfilelocation1");
        qputenv("PATH", programs);
        click(form, "Exit1");
    });
    choose("Searchfiles1");
    EXPECT_TRUE(user.seen().last().contains("install xdg-utils"));
    EXPECT_EQ(text("FilePanel"), other);
}

TEST_F(Viewer, AClickOnARecordThatIsCutLeavesItThere)
{
    startWithCycles(300);
    const int rowHeight = grid().rowHeight(0), high = grid().viewport()->height();
    window->resize(window->width(), window->height() + rowHeight / 2 - high % rowHeight);
    QApplication::processEvents();
    const QPoint spot(50, grid().viewport()->height() - 3);
    const int row = grid().rowAt(spot.y());
    QTest::mouseDClick(window->windowHandle(), Qt::LeftButton, {}, grid().viewport()->mapTo(&*window, spot));
    EXPECT_EQ(grid().currentIndex().row(), row);
}

TEST_F(Viewer, ShowsTheProcedureOfTheSelectedRecord)
{
    cycle(file, 1, 10)
        .section({.subLevel = 1,
                  .steps = {{"  Rest  "}, {"Dischrge", "Power   ", "2.5"}},
                  .compiled = {{.type = 4, .ends = {{.value = 500}}}, {2}}});
    start(putFile(active, file.add({.number = 11, .step = 2}).bytes));
    press(*window, Qt::Key_End);
    FileAnswers answers({"C:\\missing\\p.000"});
    onceOpen("ProcForm", [&](QWidget &form) {
        auto &steps = child<QTableView>(form, "ProcStringGrid");
        EXPECT_EQ(steps.currentIndex().siblingAtColumn(3).data().toString().trimmed(), "2.5");
        click(form, "SaveBtn");
        click(form, "Controllerboardversion1");
        EXPECT_EQ(steps.model()->index(0, 8).data().toString().trimmed(), "0:0:5.00");
        EXPECT_FALSE(child(form, "SaveBtn").isVisible());
        click(form, "CloseBtn");
    });
    choose("Showtestprocedure2");
    ASSERT_EQ(user.seen().size(), 1);
    EXPECT_TRUE(user.seen()[0].startsWith("Cannot write"));

    onceOpen("DataFilePickerDlg", [](QWidget &picker) {
        lookAt(picker);
        onceOpen("ProcForm", [](QWidget &form) {
            EXPECT_EQ(child<QTableView>(form, "ProcStringGrid").model()->rowCount(), 10);
            click(form, "CloseBtn");
        });
        click(picker, "OKBtn");
    });
    choose("ShowTestProcedure1");
}

} // namespace
