#include "platform/files/files.h"
#include "procedure_editor/windows/tests/editor.h"
#include "testing/windows/scan.h"

#include <QApplication>
#include <QClipboard>
#include <QMdiSubWindow>
#include <QPlainTextEdit>
#include <QTextEdit>

using namespace test;
using platform::Button;
using testing::ElementsAre;

namespace {

TEST_F(Editor, AProcedureIsWrittenCheckedSavedAndOpenedAgain)
{
    start();
    EXPECT_FALSE(child<QAction>(*form, "Save").isEnabled());
    click(*form, "New");
    type(*form, "edTestDescription", "C/2 cycling");
    fill(2, "Do1");
    fill(3, "Charge|Current|0.5C|Voltage|4.2|Current|<=|0.05||Step Time|:1:||CC-CV");
    fill(3, "Step Time||3::|6|Voltage|0.01", Column::EndType, 1);
    fill(4, "Discharge|Current|1|||Voltage|<=|2.75V||Voltage|0.01");
    fill(5, "Loop1|||||||100");
    click(*form, "CheckProcedure");
    EXPECT_TRUE(
        child<QTextEdit>(*form, "MessageCtr").toPlainText().contains("Step 4, Row 1: Illegal End VALUE"));
    lookAt(*form);

    clickCell(4, Column::EndValue);
    typeKeys("2.75"); // still being typed
    const FileAnswers answers({procedures + "Cycle"});
    click(*form, "Save");
    EXPECT_EQ(user.seen().last(), "File has been saved.");
    EXPECT_EQ(child<QTextEdit>(*form, "MessageCtr").toPlainText(), "");
    EXPECT_EQ(form->activeChild()->parentWidget()->windowTitle(), procedures + "Cycle.000");

    click(*form, "RecentFile0");
    ASSERT_EQ(form->childWindows().size(), 2);
    for (int step = 1; step <= 6; ++step)
        EXPECT_EQ(rows(step), rowsOf(cycling(), step));
    EXPECT_EQ(procedure().Description, "C/2 cycling");
    EXPECT_EQ(child<QLabel>(*form, "StatusPanel3").text(), "Total End: 5");
}

TEST_F(Editor, ItsHeadingsCanBeReadOnADarkDesktop)
{
    const QPalette usual = QApplication::palette();
    QApplication::setPalette(QPalette(QColor(0x31363B)));
    const auto restore = qScopeGuard([&] { QApplication::setPalette(usual); });
    start();
    click(*form, "New");
    EXPECT_EQ(grid().model()->headerData(0, Qt::Horizontal, Qt::ForegroundRole).value<QColor>(), Qt::white);
}

TEST_F(Editor, ArrowsOnlyMoveAndEscapeKeepsTheOldEntry)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    clickCell(3, Column::EndOp);
    press(*form, Qt::Key_Down);
    clickCell(3, Column::Type);
    typeKeys("Dis");
    press(*form, Qt::Key_Escape);
    for (int move = 0; move < 7; ++move)
        press(*form, Qt::Key_Right);
    EXPECT_FALSE(child(grid(), "ComboBox1").isVisible());
    typeKeys("9");
    press(*form, Qt::Key_Escape);
    EXPECT_FALSE(procedure().ChangesMade());

    typeKeys("0.1");
    press(*form, Qt::Key_Down);
    EXPECT_EQ(procedure().StepInfo[2].Ends[0].EndValue.Value, 0.1f);
    EXPECT_EQ(child<QLabel>(*form, "StatusPanel3").text(), "End: 3");
}

TEST_F(Editor, KeysForStepsLeaveThemAloneInAText)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    clickCell(3, Column::Type);
    press(*form, Qt::Key_Escape);
    child(*form, "edTestDescription").setFocus();
    for (const Qt::Key key : {Qt::Key_I, Qt::Key_D, Qt::Key_L})
        press(*form, key, Qt::ControlModifier);
    EXPECT_EQ(rows(3), rowsOf(cycling(), 3));
    grid().setFocus();
    press(*form, Qt::Key_D, Qt::ControlModifier);
    EXPECT_TRUE(rows(3).first().startsWith("Discharge"));
}

TEST_F(Editor, TabLeadsFromCellToCell)
{
    start();
    click(*form, "New");
    clickCell(2, Column::Type);
    for (const char *entry : {"Charge", "Current", "0.5"}) {
        typeKeys(entry);
        press(*form, Qt::Key_Tab);
    }
    EXPECT_EQ(grid().activeCell().column, Column::Limit);
    press(*form, Qt::Key_Backtab);
    typeKeys("0.7");
    press(*form, Qt::Key_Tab);
    EXPECT_TRUE(rows(2)[0].contains("Charge|Current|0.7")) << rows(2)[0].toStdString();
}

TEST_F(Editor, AMisspeltNameChoosesNoOther)
{
    start();
    click(*form, "New");
    const auto typeStep = [&](const char *name) {
        typeKeys(name);
        press(*form, Qt::Key_Tab);
        return procedure().StepInfo[1].StepType;
    };
    clickCell(2, Column::Type);
    EXPECT_EQ(typeStep("Dsicharge"), editor::StepKind::None);
    EXPECT_TRUE(user.seen().value(0).contains("Dsicharge"));
    clickCell(2, Column::Type);
    typeKeys("Dix");
    press(*form, Qt::Key_Backspace);
    EXPECT_EQ(typeStep("scharge "), editor::StepKind::Discharge);
}

TEST_F(Editor, WhatIsTypedOverACellChoosesWhatItDoesInAnEmptyOne)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    fill(3, "ch");
    fill(3, "<", Column::EndOp);
    EXPECT_EQ(rows(3), rowsOf(cycling(), 3)) << "Chg Func and <pk come behind Charge and <=";
    clickCell(3, Column::Type);
    scan(*form, "cc", 1500); // behind a pause, too
    press(*form, Qt::Key_Return);
    EXPECT_TRUE(rows(3)[0].startsWith("Chg Func")) << "a letter that is typed again leads on";
}

TEST_F(Editor, TheTopLineExplainsTheTypeThatWasTyped)
{
    start();
    click(*form, "New");
    fill(2, "pulse d");
    const QString told = child<QTextEdit>(*form->activeChild(), "MessageCtr").toPlainText();
    EXPECT_FALSE(told.startsWith("Pause")) << told.toStdString();
}

TEST_F(Editor, PastingWithoutAMarkedCellAsksForOne)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    clickCell(4, Column::Type);
    click(*form, "Copy");
    click(*form, "New");
    click(*form, "Paste");
    EXPECT_EQ(user.seen().size(), 1);
}

TEST_F(Editor, NamesAreTypedInOneGoFromCellToCell)
{
    start();
    click(*form, "New");
    clickCell(1, Column::ReportType, 1);
    typeKeys("Set SMB");
    press(*form, Qt::Key_Return);
    clickCell(2, Column::Type);
    typeKeys("Charge");
    press(*form, Qt::Key_Return);
    press(*form, Qt::Key_Right);
    typeKeys("Current");
    press(*form, Qt::Key_Return);
    EXPECT_EQ(procedure().StepInfo[0].Reports[1].RptType, editor::ReportKind::SetSmb);
    EXPECT_EQ(rows(2), QStringList("Charge|Current|||||||003|||ANNN"));
}

TEST_F(Editor, ADoubleClickOpensACellWhole)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    pointAt(3, Column::LimitValue, 0);
    pointAt(3, Column::LimitValue, 0, true);
    EXPECT_TRUE(child(grid(), "CellEdit").isVisible());
    typeKeys("4");
    press(*form, Qt::Key_Return);
    EXPECT_EQ(procedure().StepInfo[2].Limits[0].LimitValue, 4) << "in place of 4.2";

    pointAt(4, Column::Type, 0, true);
    QWidget &list = *child<QComboBox>(grid(), "ComboBox1").view();
    const auto typeInList = [&](const char *begin, const char *end) {
        ASSERT_TRUE(list.isVisible());
        QTest::keyClicks(&list, begin);
        QTest::qWait(1100);
        QTest::keyClicks(&list, end);
        QTest::keyClick(&list, Qt::Key_Tab);
    };
    typeInList("dsi", "charge");
    EXPECT_TRUE(list.isVisible()) << "there is no such type";
    QTest::keyClick(&list, Qt::Key_Escape);
    pointAt(3, Column::Type, 0, true);
    typeInList("dis", "charge");
    EXPECT_TRUE(rows(3)[0].startsWith("Discharge"));
    EXPECT_TRUE(rows(4)[0].startsWith("Discharge"));
    EXPECT_EQ(grid().activeCell().column, Column::Mode);
}

TEST_F(Editor, F2GoesOnWithAText)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    clickCell(3, Column::LimitValue);
    press(*form, Qt::Key_F2);
    press(*form, Qt::Key_Backspace);
    typeKeys("1");
    press(*form, Qt::Key_Return);
    EXPECT_FLOAT_EQ(procedure().StepInfo[2].Limits[0].LimitValue, 4.1) << "4.2 before";
}

TEST_F(Editor, AClickedListIsDraggedOverLikeAnyCellAndOpensOnlyByASecondClick)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    pointAt(3, Column::EndType, 0);
    drag(3, Column::EndType, 0, 1);
    EXPECT_EQ(grid().selectedBlock().size(), QSize(1, 2));
    const QWidget &list = *child<QComboBox>(grid(), "ComboBox1").view();
    EXPECT_FALSE(list.isVisible());
    pointAt(3, Column::EndType, 0);
    pointAt(3, Column::EndType, 0);
    EXPECT_TRUE(list.isVisible());
    press(*form, Qt::Key_Escape);
    EXPECT_FALSE(procedure().ChangesMade());
}

TEST_F(Editor, WhatIsTypedOverSeveralCellsGoesIntoTheFirst)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    for (const int pressed : {0, 1}) {
        drag(3, Column::Goto, pressed, 1 - pressed);
        typeKeys(pressed == 0 ? "4" : "5");
        EXPECT_EQ(grid().selectedBlock().size(), QSize(1, 1));
        press(*form, Qt::Key_Return);
    }
    EXPECT_EQ(shownText(procedure().StepInfo, {2, 0, Column::Goto}), "004");
    EXPECT_EQ(shownText(procedure().StepInfo, {2, 1, Column::Goto}), "005");
}

TEST_F(Editor, NothingIsSavedOrClosedBehindAMisspeltName)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    for (const bool saves : {true, false}) {
        clickCell(3, Column::Type);
        typeKeys("Dsicharge");
        if (saves)
            press(*form, Qt::Key_S, Qt::ControlModifier);
        else
            EXPECT_FALSE(form->activeChild()->parentWidget()->close());
    }
    EXPECT_EQ(user.seen().size(), 2);
    EXPECT_EQ(user.seen().filter("Dsicharge"), user.seen());
}

TEST_F(Editor, AMenuByLetterLeavesTheKeysToTheTable)
{
    start();
    click(*form, "New");
    fill(2, "Charge|Current");
    struct Case {
        const char *value, *letters;
    };
    for (const Case &c : {Case{"1.5", "f\x1B\x1B"}, Case{"2.5", "eh"}}) {
        clickCell(2, Column::ModeValue);
        typeKeys(c.value);
        Qt::KeyboardModifiers held = Qt::AltModifier;
        for (const char *key = c.letters; *key; ++key) {
            QWidget *menu = QApplication::activePopupWidget();
            QTest::keyClick(menu ? menu : form->focusWidget(), *key, std::exchange(held, {}));
        }
        EXPECT_EQ(grid().currentIndex().data().toString(), c.value);
        const int row = grid().currentIndex().row();
        press(*form, Qt::Key_Down);
        EXPECT_EQ(grid().currentIndex().row(), row + 1) << c.letters;
    }
}

TEST_F(Editor, AClickReachesTheCellThatIsSeenThere)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    pointAt(4, Column::Type, 0);
    pointAt(4, Column::Type, 0);
    pointAt(4, Column::Goto, 0); // beside the open list of the type
    EXPECT_TRUE(eventually([&] { return grid().activeCell().column == Column::Goto; }));
    pointAt(3, Column::EndType, 2);
    typeKeys("Voltage");
    pointAt(4, Column::ModeValue, 0, true); // which moves down, since step 3 gets another line
    typeKeys("2");
    press(*form, Qt::Key_Return);
    EXPECT_TRUE(rows(4)[0].startsWith("Discharge|Current|2.0")) << rows(4)[0].toStdString();
}

TEST_F(Editor, ARefusedValueStaysAndIsReadAgainOnceItsTypeIsRight)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    clickCell(3, Column::EndValue);
    typeKeys("0:10:00");
    press(*form, Qt::Key_Return);
    fill(3, "Step Time", Column::EndType);
    EXPECT_EQ(shownText(procedure().StepInfo, {2, 0, Column::EndValue}), "0:10:00");
    clickCell(3, Column::EndValue);
    press(*form, Qt::Key_Return);
    press(*form, Qt::Key_Return);
    EXPECT_EQ(procedure().StepInfo[2].Ends[0].EndValue.Value, 600);
}

TEST_F(Editor, TheListOverAWideCellStaysAsWide)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    grid().setColumnWidth(int(Column::EndType), 400);
    clickCell(3, Column::EndType);
    QTest::qWait(100); // a filled list takes its own size a moment later
    EXPECT_GE(child(grid(), "ComboBox1").width(), 399);
}

TEST_F(Editor, CellsGoFromOneWindowToAnother)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    clickCell(4, Column::Type);
    clickCell(4, Column::ModeValue, 0, Qt::ShiftModifier);
    click(*form, "Cut");
    EXPECT_FALSE(procedure().ChangesMade());
    EXPECT_EQ(QApplication::clipboard()->text(), "Discharge\tCurrent\t1.0");

    click(*form, "New");
    clickCell(2, Column::Type);
    click(*form, "Paste");
    click(*form, "InsertStep");
    EXPECT_THAT(rows(3), ElementsAre("Discharge|Current|1.0|||||||||ANNN"));

    clickCell(1, Column::Goto);
    Q_EMIT grid().customContextMenuRequested({});
    click(*form->activeChild(), "PopupChannelSafety");
    EXPECT_EQ(grid().currentIndex().data(Qt::BackgroundRole), QColor(Qt::cyan));
    const auto tellsOfALoss = [&] {
        auto &panel = child<QTextEdit>(*form->activeChild(), "MessageCtr");
        const bool tells = panel.toPlainText().contains("has lost channel safety");
        panel.clear();
        return tells;
    };
    click(*form->activeChild(), "PopupChannelSafety");
    click(*form->activeChild(), "PopupChannelSafety");
    EXPECT_FALSE(tellsOfALoss()) << "It was taken off on purpose.";
    fill(1, "Charge");
    EXPECT_TRUE(tellsOfALoss());
    fill(1, "Rest"); // which brings it back
    click(*form, "InsertStep");
    EXPECT_TRUE(tellsOfALoss());
}

TEST_F(Editor, CopiedStepsThatLoseTheirChannelSafetyAreNamed)
{
    start();
    editor::Procedure guarded = cycling();
    enter(guarded, 1, "Voltage|>=|4.3|006", 1, Column::EndType);
    guarded.StepInfo[0].Ends[1].ChanSafetyEnds = true;
    form->OpenProcFile(store(guarded, procedures + "A.000"));
    clickCell(1, Column::Type);
    clickCell(5, Column::Note, 0, Qt::ShiftModifier);
    click(*form, "Copy");
    const auto tellsOfALossAt = [&](int step) {
        click(*form, "New");
        clickCell(step, Column::Type);
        click(*form, "Paste");
        return child<QTextEdit>(*form->activeChild(), "MessageCtr")
            .toPlainText()
            .contains("lacks channel safety");
    };
    EXPECT_TRUE(tellsOfALossAt(2)) << "below the Rest with which a procedure begins";
    EXPECT_FALSE(tellsOfALossAt(1));
}

TEST_F(Editor, AStepThatIsMarkedWithItsNumberIsCopiedToo)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    const auto copy = [&](int step, Column first) {
        clickCell(step, first);
        clickCell(step, Column::Options, 1, Qt::ShiftModifier);
        press(*form, Qt::Key_C, Qt::ControlModifier);
    };
    copy(4, Column::Type);
    copy(3, Column::Step);
    click(*form, "New");
    clickCell(2, Column::Type);
    press(*form, Qt::Key_V, Qt::ControlModifier);
    EXPECT_TRUE(rows(2)[0].startsWith("Charge|Current|0.5C")) << rows(2)[0].toStdString();
    EXPECT_THAT(user.seen(), ElementsAre());
}

TEST_F(Editor, ANumberAloneStandsForItsStep)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    clickCell(3, Column::Step);
    press(*form, Qt::Key_C, Qt::ControlModifier);
    click(*form, "New");
    clickCell(2, Column::Step);
    press(*form, Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(rows(2).size(), 2) << "with all its lines";
    EXPECT_TRUE(rows(2)[0].startsWith("Charge|Current|0.5C")) << rows(2)[0].toStdString();
}

TEST_F(Editor, AStepIsCopiedWithAllItsLines)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    clickCell(3, Column::Type);
    clickCell(3, Column::Note, 0, Qt::ShiftModifier);
    click(*form, "Copy");
    click(*form, "New");
    for (const Column column : {Column::Type, Column::Step}) {
        const int step = editor::ProcedureSteps(procedure().StepInfo) + 2;
        clickCell(step, column);
        click(*form, "Paste");
        EXPECT_TRUE(rows(step).value(1).startsWith("|||||Step Time|=|03:00:00")) << step;
    }
}

TEST_F(Editor, InsertAndPasteBeginWithTheFirstMarkedCellAndDeleteTakesOnlyOneStep)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    const auto mark = [&](int first, int last, Column column) {
        for (const int step : {first, last}) {
            clickCell(step, column, 0, step == first ? Qt::NoModifier : Qt::ShiftModifier);
            press(*form, Qt::Key_Escape);
        }
    };
    mark(4, 4, Column::ModeValue);
    click(*form, "Copy");
    mark(3, 4, Column::ModeValue);
    click(*form, "Paste");
    EXPECT_EQ(shownText(procedure().StepInfo, {2, 0, Column::ModeValue}), "1.0");

    mark(3, 4, Column::Type);
    click(*form, "Copy");
    click(*form, "InsertStep");
    click(*form, "InsertStep");
    click(*form, "Paste");
    for (const int step : {3, 4})
        EXPECT_EQ(rows(step + 2)[0].section(u'|', 0, 0), rows(step)[0].section(u'|', 0, 0));
    press(*form, Qt::Key_D, Qt::ControlModifier);
    press(*form, Qt::Key_D, Qt::ControlModifier);

    mark(3, 4, Column::Type);
    press(*form, Qt::Key_D, Qt::ControlModifier);
    EXPECT_EQ(rows(5), rowsOf(cycling(), 5));
    EXPECT_TRUE(user.seen().last().contains("Several steps are marked"));
    clickCell(3, Column::EndType);
    clickCell(3, Column::EndType, 2, Qt::ShiftModifier);
    press(*form, Qt::Key_D, Qt::ControlModifier);
    EXPECT_EQ(grid().selectedBlock().size(), QSize(1, 1)) << "The next steps have moved there.";
    EXPECT_TRUE(rows(3)[0].startsWith("Discharge"));
}

TEST_F(Editor, OldCellsArePastedOnlyAfterAQuestionOnceSomethingElseWasCopied)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    clickCell(4, Column::Type);
    clickCell(4, Column::ModeValue, 0, Qt::ShiftModifier);
    click(*form, "Copy");
    clickCell(3, Column::Type);
    const auto asksBeside = [&](const QString &text) {
        QApplication::clipboard()->setText(text);
        const qsizetype before = user.seen().size();
        click(*form, "Paste");
        return user.seen().size() > before;
    };
    user.willAnswer(Button::No);
    EXPECT_TRUE(asksBeside("0.5"));
    EXPECT_TRUE(rows(3)[0].startsWith("Charge"));
    user.willAnswer(Button::Yes);
    EXPECT_TRUE(asksBeside("0.5"));
    EXPECT_TRUE(rows(3)[0].startsWith("Discharge"));
    for (const char *known : {"0.5", "Discharge Current\t1.0\r\n", ""})
        EXPECT_FALSE(asksBeside(known)) << known;
    EXPECT_TRUE(asksBeside("0.7"));
}

TEST_F(Editor, AGotoThatLeadsElsewhereIsNamedAtOnce)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    auto &panel = child<QTextEdit>(*form->activeChild(), "MessageCtr");
    fill(6, "Charge"); // in place of "End"
    EXPECT_TRUE(panel.toPlainText().contains("still end the test: Step 3, Row 2."));
    EXPECT_TRUE(rows(3)[1].contains("|007|"));
    panel.clear();
    fill(7, "Rest");
    EXPECT_TRUE(rows(3)[1].contains("|008|"));
    EXPECT_FALSE(panel.toPlainText().contains("still end the test")) << "again for each further step";
    fill(3, "5", Column::Goto, 1);
    clickCell(5, Column::Type);
    click(*form, "DeleteStep");
    EXPECT_TRUE(panel.toPlainText().contains("Step 3, Row 2 (now to step 5)"));
}

TEST_F(Editor, AChangedWindowClosesOnlyWhenItsProcedureIsSavedOrGivenUp)
{
    start();
    click(*form, "New");
    EXPECT_TRUE(form->activeChild()->parentWidget()->close());
    ASSERT_TRUE(eventually([&] { return form->childWindows().isEmpty(); }));
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    type(*form->activeChild(), "edTestDescription", "changed");
    click(*form, "New");
    fill(2, "End");

    const FileAnswers answers({}); // the dialog of the untitled one is cancelled
    user.willAnswer(Button::YesToAll);
    EXPECT_FALSE(form->activeChild()->parentWidget()->close());
    EXPECT_EQ(formats::ReadProcDescFast(procedures + "A.000"), "changed");
    user.willAnswer(Button::Cancel);
    EXPECT_FALSE(form->close());
    user.willAnswer(Button::No);
    EXPECT_TRUE(form->close());
    EXPECT_TRUE(contentOf("C:\\Trevik\\System\\Lab1\\ProcedureWorkbench.Ini").contains("A.000"));
}

TEST_F(Editor, SaveAllAsksForNoNameAndNamesWhatItSaves)
{
    start();
    for (const char *name : {"A.000", "B.000"})
        form->OpenProcFile(store(cycling(), procedures + name));
    type(*form->activeChild(), "edTestDescription", "trial");
    grid().setFocus();
    const FileAnswers answers({procedures + "Trial"});
    user.willAnswer(Button::No);
    press(*form, Qt::Key_A, Qt::ControlModifier);
    EXPECT_NE(formats::ReadProcDescFast(procedures + "B.000"), "trial");
    EXPECT_TRUE(user.seen().value(0).contains("B.000") && !user.seen().value(0).contains("A.000"));
    user.willAnswer(Button::Yes);
    click(*form, "SaveAll");
    EXPECT_EQ(formats::ReadProcDescFast(procedures + "B.000"), "trial");
    EXPECT_TRUE(answers.requests.empty());
}

TEST_F(Editor, OnlyTypedTextIsCutFromADescription)
{
    start();
    click(*form, "New");
    child<QPlainTextEdit>(*form, "edTestDescription").insertPlainText(QString(300, u'x'));
    EXPECT_EQ(procedure().Description.size(), 250);
    EXPECT_TRUE(eventually([&] { return user.seen() == QStringList("Field is limited to 250 Characters"); }));

    editor::Procedure steps = cycling();
    steps.Description = QString(300, u'x') + " lab.dll";
    form->OpenProcFile(store(steps, procedures + "Long.000"));
    QTest::keyClick(&child(*form->activeChild(), "edTestDescription"), 'y');
    EXPECT_EQ(procedure().Description, steps.Description);
}

TEST_F(Editor, EnterLeavesADescriptionInSight)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    auto &description = child<QPlainTextEdit>(*form->activeChild(), "edTestDescription");
    QTest::keyClick(&description, Qt::Key_Return);
    EXPECT_EQ(procedure().Description, cycling().Description);
    QApplication::clipboard()->setText("Lot 7,\r\n");
    description.paste();
    EXPECT_EQ(procedure().Description, "Lot 7," + cycling().Description);
}

TEST_F(Editor, ADamagedFileGetsNoWindowAndAnUnknownCodeIsNamed)
{
    start();
    const QByteArray sound = contentOf(store(cycling(), procedures + "A.000"));
    form->OpenProcFile(putFile(procedures + "Torn.000", sound.chopped(200)));
    EXPECT_TRUE(form->childWindows().isEmpty() && user.seen().last().contains("Torn.000"));
    form->takeArgument(putFile(procedures + "New.000", QByteArray(sound).replace("Loop Cnt", "Moon")));
    EXPECT_TRUE(form->activeChild() && user.seen().last().contains("Moon"));
}

TEST_F(Editor, TheSettingsChangeFontsAndSystemTypeAtOnce)
{
    start();
    form->OpenProcFile(store(cycling(), procedures + "A.000"));
    const FileAnswers answers({"M:\\Empty\\proc.000", putFile("M:\\Procedur\\B.999", "")});
    onceOpen("SettingsFrm", [](QWidget &dialog) {
        pick(dialog, "FontItem", "Do-Loop1");
        child<QListWidget>(dialog, "StyleList").setCurrentRow(3);
        pick(dialog, "SystemType", "1");
        auto &pages = child<QTabWidget>(dialog, "Pages");
        for (int page = 0; page < pages.count(); ++page) {
            pages.setCurrentIndex(page);
            lookAt(dialog, QString("Settings%1").arg(page));
        }
        click(dialog, "SetMasterButton");
        EXPECT_EQ(editor::gridSettings().ProcMasterPath, "");
        click(dialog, "SetMasterButton");
        click(dialog, "OKBtn");
    });
    click(*form, "Settings");
    EXPECT_EQ(editor::systemSettings().EVtype, 1);
    EXPECT_TRUE(grid().isColumnHidden(int(Column::Note)));
    editor::gridSettings() = {};
    must(editor::LoadEditorSettings());
    EXPECT_EQ(editor::gridSettings().ProcMasterPath, "M:\\Procedur\\");

    clickCell(3, Column::Goto);
    EXPECT_TRUE(grid().currentIndex().data(Qt::FontRole).value<QFont>().italic());
    onceOpen("TrayActionForm", [](QWidget &dialog) {
        click(dialog, "Action3");
        type(dialog, "FaultId", "5");
        lookAt(dialog);
        click(dialog, "OKBtn");
    });
    click(*form, "TrayActions");
    EXPECT_EQ(grid().currentIndex().data(), "157");

    putFile("C:\\Trevik\\GradeProfiles\\capacity.qgf", QByteArray(24, 0));
    onceOpen("frmGrading", [](QWidget &dialog) {
        lookAt(dialog);
        click(dialog, "SelectBtn");
    });
    click(*form, "SetGradeProfile");
    EXPECT_EQ(child<QLineEdit>(*form, "StepNoteEdit").text(), "capacity.qgf in Step 3. ");

    onceOpen("AboutBox", [](QWidget &dialog) {
        EXPECT_EQ(child<QLabel>(dialog, "Version").text(), "Version: 4.2    32-bit");
        lookAt(dialog);
        click(dialog, "OKBtn");
    });
    click(*form, "About");
}

} // namespace
