#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/programs.h"
#include "platform/time/clock.h"
#include "platform/uithread.h"
#include "testing/windows/scan.h"
#include "testing/windows/windows.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/datetyping.h"
#include "widgets/fields/form.h"
#include "widgets/fields/stepbox.h"
#include "widgets/input/quickstarts.h"
#include "widgets/program.h"
#include "widgets/views/chart.h"
#include "widgets/views/table.h"
#include "widgets/views/tilegrid.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/filedialogs.h"
#include "widgets/windows/longwork.h"
#include "widgets/windows/messageboxes.h"
#include "widgets/windows/windowslot.h"

#include <QAbstractItemView>
#include <QClipboard>
#include <QCompleter>
#include <QDateTimeEdit>
#include <QFileDialog>
#include <QLineEdit>
#include <QMainWindow>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenuBar>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QProcess>
#include <QSettings>
#include <QSignalSpy>
#include <QSlider>
#include <QStyledItemDelegate>
#include <QTableWidget>
#include <QTest>
#include <QTreeView>
#include <QWindow>

#include <sys/inotify.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

using namespace widgets;
using testing::ElementsAre;

static std::atomic<const char *> slowFolder = nullptr;
static int looksFromUiThread = 0;

// The system's own, but slow in one folder, as on a share whose server is away.
extern "C" int statx(int folder, const char *path, int flags, unsigned mask, struct statx *status) noexcept
{
    if (const char *slow = slowFolder; slow && std::strstr(path, slow)) {
        looksFromUiThread += platform::isUiThread();
        platform::sleepMs(2000);
    }
    return int(::syscall(SYS_statx, folder, path, flags, mask, status));
}

namespace {

struct CellDialog : Dialog {
    CellDialog() : Dialog("CellDialog", "Cell")
    {
        add(group("Cell", form));
        form->add("&Name:", textField("NameEdit", "Lot 7"));
        form->add("&Mass:", mass, "g");
        form->add("&Chemistry:", chemistry);
        form->add({}, checkBox("SealedCB", "Sealed"));
        addButton(
            "HelpBtn", "Help", [] { showHelp({}); }, QDialogButtonBox::HelpRole)
            ->setIcon(icon("help-contents"));
    }

    Form *form = new Form;
    NumberField *mass = new NumberField("MassEdit", {.min = 0, .max = 500}, 45.2);
    QComboBox *chemistry = choice("ChemistryCB", {"Lithium iron phosphate", "Nickel metal hydride"});
};

TEST(Program, ThatStartsMinimisedNeedNotGrow)
{
    qputenv("TREVIK_MINIMISED", "1");
    const auto restore = qScopeGuard([] { qunsetenv("TREVIK_MINIMISED"); });
    QMainWindow window;
    auto *content = new QWidget;
    content->setMinimumSize(400, 300);
    window.setCentralWidget(content);
    window.resize(200, 100);
    showFirst(window);
    QApplication::processEvents();
    EXPECT_EQ(window.size(), QSize(400, 300)) << "Qt would enlarge it, and the window manager bring it up";
}

TEST(LookAt, NamesWhatAnOperatorWouldStumbleOver)
{
    struct Case {
        void (*spoil)(CellDialog &);
        const char *words;
    };
    for (const Case &c : {
             Case{[](CellDialog &dialog) { test::child(dialog, "MassEditUnit").setFixedWidth(2); },
                  "is cut off"},
             Case{[](CellDialog &dialog) { (new QLabel("Stray", &dialog))->move(100, 45); }, "overlaps"},
             Case{[](CellDialog &dialog) { dialog.mass->setFocusPolicy(Qt::ClickFocus); },
                  "Tab never reaches"},
             Case{[](CellDialog &dialog) { dialog.mass->setMinimumWidth(1300); }, "The window needs"},
         }) {
        CellDialog dialog;
        c.spoil(dialog);
        const QStringList stumbles = test::stumblesIn(dialog);
        EXPECT_FALSE(stumbles.isEmpty()) << c.words;
        EXPECT_EQ(stumbles.filter(c.words), stumbles);
    }
}

TEST(Dialog, TakesEnterAndEscapeOnlyWhereAButtonIsNamed)
{
    test::Operator user;
    CellDialog dialog;
    dialog.show();
    test::press(dialog, Qt::Key_Return);
    test::press(dialog, Qt::Key_Escape);
    ASSERT_TRUE(dialog.isVisible());

    dialog.addOkCancel([&] { return dialog.mass->required("The mass").has_value(); });
    test::lookAt(dialog);
    test::type(dialog, "MassEdit", "4o");
    test::press(dialog, Qt::Key_Return);
    EXPECT_THAT(user.seen(), ElementsAre("The mass must be a number from 0 to 500."));
    test::type(dialog, "MassEdit", "4,5");
    test::press(dialog, Qt::Key_Return);
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(dialog.mass->value(), 4.5);
}

// It comes up under the pointer, between the two clicks.
TEST(Dialog, TakesNoSecondHalfOfADoubleClick)
{
    CellDialog dialog;
    dialog.addOkCancel();
    const auto &sealed = test::child<QCheckBox>(dialog, "SealedCB");
    const QPoint mark(8, 8);
    QPushButton opener("Options");
    QObject::connect(&opener, &QPushButton::clicked, [&] { runModal(dialog); });
    opener.show();
    test::onceOpen("CellDialog", [&](QWidget &window) {
        window.move(window.pos() + opener.mapToGlobal(mark) - sealed.mapToGlobal(mark));
        const auto click = [&] {
            QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, sealed.mapTo(&window, mark));
            return sealed.isChecked();
        };
        EXPECT_FALSE(click());
        EXPECT_TRUE(click());
        dialog.accept();
    });
    QTest::mouseClick(opener.windowHandle(), Qt::LeftButton, {}, mark);
}

TEST(Dialog, ADoubleClickOnItsXPressesNothingBehindIt)
{
    const int interval = QApplication::doubleClickInterval();
    QApplication::setDoubleClickInterval(60'000);
    QPushButton behind("Suspend");
    behind.setCheckable(true);
    behind.show();
    CellDialog dialog;
    dialog.show();
    const QPoint spot(8, 8), x = dialog.frameGeometry().topRight();
    behind.move(behind.pos() + x - behind.mapToGlobal(spot));
    QCursor::setPos(x);
    dialog.windowHandle()->close();
    ASSERT_FALSE(dialog.isVisible());
    const auto click = [&] {
        QTest::mouseClick(behind.windowHandle(), Qt::LeftButton, {}, spot);
        return behind.isChecked();
    };
    EXPECT_FALSE(click());
    EXPECT_TRUE(click());
    QApplication::setDoubleClickInterval(interval);
}

// Its X takes no focus from the cell.
TEST(Dialog, AsksBeforeItLosesWhatIsStillBeingTypedIntoACell)
{
    test::Operator user;
    QString name;
    const auto store = [&](int, const QString &text) { return name = text, true; };
    auto *model = new TableModel({{.title = "Name", .cell = [&](int) { return name; }, .store = store}});
    model->refresh(1);
    Dialog dialog("Names", "Names");
    QTableView *view = dialog.add(tableView("grid", model));
    dialog.askBeforeLosing([&] { return name; });
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    view->edit(model->index(0, 0));
    QTest::keyClicks(dialog.focusWidget(), "Pin 3");
    user.willAnswer(platform::Button::Cancel);
    dialog.close();
    EXPECT_THAT(user.seen(), ElementsAre("Pin 3 not saved. Close without saving?"));
    EXPECT_TRUE(dialog.isVisible());
}

TEST(Dialog, KeepsAButtonHiddenWhenOthersFollow)
{
    CellDialog dialog;
    dialog.addButton("DetailBtn", "Details", [] {})->hide();
    dialog.addOkCancel();
    dialog.show();
    EXPECT_FALSE(test::child(dialog, "DetailBtn").isVisible());
    EXPECT_TRUE(test::child(dialog, "OKBtn").isVisible());
}

TEST(Dialog, StaysOnTheScreenWhenItGrows)
{
    Dialog dialog("Growing", "Growing");
    auto *more = dialog.add(new QLabel("More"));
    more->setMinimumSize(600, 400);
    more->hide();
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&dialog));
    const QRect room = dialog.screen()->availableGeometry();
    dialog.move(room.bottomRight() - QPoint(200, 200));
    more->show();
    EXPECT_TRUE(test::eventually([&] { return dialog.width() >= 600; }));
    EXPECT_TRUE(room.contains(dialog.frameGeometry()));
}

// A window manager that is still placing it would leave it in the corner.
TEST(Dialog, IsShownInTheSizeThatItKeeps)
{
    CellDialog dialog;
    dialog.layout()->setSizeConstraint(QLayout::SetFixedSize);
    dialog.sizeHint();
    dialog.form->setRowVisible(&test::child(dialog, "NameEdit"), false);
    dialog.show();
    const QSize first = dialog.size();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&dialog));
    QCoreApplication::processEvents();
    EXPECT_EQ(dialog.size(), first);
}

// The program may have been busy, with both keys waiting.
TEST(Dialog, TakesWhatALetterHasChosenRightBeforeEnter)
{
    CellDialog dialog;
    const auto *all = dialog.add(radioButton("All", "&All"));
    const auto *marked = dialog.add(checkBox("Marked", "Mar&ked"));
    std::pair<bool, bool> taken;
    dialog.addOkCancel([&] { return taken = {all->isChecked(), marked->isChecked()}, true; });
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    test::press(dialog, Qt::Key_A, Qt::AltModifier);
    test::press(dialog, Qt::Key_K, Qt::AltModifier);
    test::press(dialog, Qt::Key_Return);
    EXPECT_EQ(taken, std::pair(true, true));
}

TEST(Dialog, TakesEnterFromEachField)
{
    applyLook();
    CellDialog dialog;
    dialog.add(radioButton("All", "&All"));
    // As in the print dialog, which is the toolkit's own.
    auto *printers = dialog.add(new QComboBox);
    printers->addItem("Office");
    printers->setObjectName("PrinterCB");
    dialog.add(new QRadioButton("Landscape"))->setObjectName("Landscape");
    int taken = 0;
    dialog.addOkCancel([&] { return ++taken, false; });
    dialog.show();
    for (const char *name : {"NameEdit", "ChemistryCB", "SealedCB", "All", "PrinterCB", "Landscape"}) {
        test::child(dialog, name).setFocus();
        test::press(dialog, Qt::Key_Return);
        EXPECT_EQ(std::exchange(taken, 0), 1) << name;
    }
}

TEST(Dialog, TakesEnterFromNoCellThatIsEdited)
{
    struct Lists final : QStyledItemDelegate {
        QWidget *createEditor(QWidget *cells, const QStyleOptionViewItem &,
                              const QModelIndex &) const override
        {
            return new QComboBox(cells);
        }
    } lists;
    applyLook();
    CellDialog dialog;
    auto *cells = dialog.add(new QTableWidget(1, 1));
    cells->setItemDelegate(&lists);
    int taken = 0;
    dialog.addOkCancel([&] { return ++taken, false; });
    dialog.show();
    cells->edit(cells->model()->index(0, 0));
    test::press(dialog, Qt::Key_Return);
    EXPECT_TRUE(test::eventually([&] { return !cells->findChild<QComboBox *>(); }));
    EXPECT_EQ(taken, 0);
}

// With Qt's theme for GNOME, XFCE and others lists, buttons and frames would take it.
TEST(Dialog, TakesEnterAlikeOnEachDesktop)
{
    QProcess screen, tests;
    screen.start("Xvfb", {"-displayfd", "1", "-nolisten", "unix"});
    ASSERT_TRUE(screen.waitForReadyRead(-1));
    QProcessEnvironment desktop = QProcessEnvironment::systemEnvironment();
    desktop.insert("DISPLAY", ':' + screen.readAll().trimmed());
    desktop.insert("QT_QPA_PLATFORM", "xcb");
    desktop.insert("QT_QPA_PLATFORMTHEME", "gnome");
    tests.setProcessEnvironment(desktop);
    tests.setProcessChannelMode(QProcess::ForwardedChannels);
    tests.start(QCoreApplication::applicationFilePath(), {"--gtest_filter=Dialog.TakesEnterFrom*"});
    EXPECT_TRUE(tests.waitForFinished(-1));
    EXPECT_EQ(tests.exitCode(), 0);
    screen.kill();
    screen.waitForFinished();
}

TEST(NumberField, HasNoValueForRubbish)
{
    NumberField field("count", {.min = -5, .max = 2000, .whole = true});
    for (const char *text : {"", "abc", "1.5", "2001", "1,000.0", "NAN", "3 4"}) {
        field.setText(text);
        EXPECT_EQ(field.value(), std::nullopt) << text;
    }
}

TEST(NumberField, ReadsWhatItShowsInEveryLocale)
{
    const auto restored = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    NumberField field("volts");
    for (const QLocale &locale :
         QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::AnyTerritory)) {
        QLocale::setDefault(locale);
        field.setValue(-1234.5);
        ASSERT_EQ(field.value(), -1234.5) << locale.name().toStdString();
    }
}

TEST(DateField, TakesADateAsItIsTyped)
{
    struct Case {
        const char *format, *typed, *shown;
    };
    for (const Case &c :
         {Case{"dd/MM/yyyy", "31/12/2027", "31/12/2027"}, Case{"M/d/yy", "12/31/27", "12/31/27"},
          Case{"yyyy-M-d", "2027-1-31", "2027-1-31"}, Case{"d MMM yyyy", "31 Dec", "31 Dec 2026"},
          Case{"dd.MM.yyyy HH:mm", "31.12.2027", "31.12.2027 10:15"}, Case{"d MMM yyyy", "5", "5 Feb 2026"},
          Case{"MM/dd/yyyy", "3/12/26", "03/12/2026"}, Case{"dd.MM.yyyy", "12.3.2027", "12.03.2027"},
          Case{"dd.MM.yyyy", "12/3/2027", "12.03.2027"}, Case{"MM/dd/yyyy", "2027-03-12", "03/12/2027"},
          Case{"yyyy-MM-dd", "0312", "2026-03-12"}}) {
        QDateTimeEdit field;
        field.setLocale(QLocale::c());
        field.setDisplayFormat(c.format);
        field.setDateTime(QDateTime({2026, 2, 6}, {10, 15}));
        takeWrittenDates(&field);
        field.selectAll();
        QTest::keyClicks(&field, c.typed);
        EXPECT_EQ(field.text(), c.shown) << c.typed;
        EXPECT_EQ(field.time(), QTime(10, 15)) << c.typed;
    }
}

// What was typed for the next field went into the month.
TEST(DateField, IsPassedWithOneTab)
{
    Dialog dialog("Test", "Test");
    auto *made = dialog.add(new QDateEdit({2026, 2, 6}));
    QLineEdit *name = dialog.add(textField("Name"));
    takeWrittenDates(made);
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    made->setFocus();
    QTest::keyClick(made, Qt::Key_Tab);
    EXPECT_TRUE(name->hasFocus());
    QTest::keyClick(name, Qt::Key_Backtab);
    QTest::keyClick(made, Qt::Key_Tab);
    EXPECT_TRUE(name->hasFocus());
    EXPECT_EQ(made->date(), QDate(2026, 2, 6));
}

TEST(DateField, IsTypedPartByPart)
{
    QDateEdit field({2026, 2, 6});
    field.setDisplayFormat("dd/MM/yyyy");
    takeWrittenDates(&field);
    field.setSelectedSection(QDateTimeEdit::DaySection);
    QTest::keyClicks(&field, "31"); // which February doesn't have
    QTest::keyClick(&field, Qt::Key_Right);
    QTest::keyClicks(&field, "12");
    QTest::keyClick(&field, Qt::Key_Right);
    QTest::keyClick(&field, Qt::Key_Up);
    EXPECT_EQ(field.text(), "31/12/2027");
    QTest::keyClick(&field, Qt::Key_Left);
    QTest::keyClicks(&field, "4");
    EXPECT_EQ(field.text(), "30/04/2027");
}

TEST(DateField, RefusesInSightWhatIsNoDate)
{
    const test::Operator user;
    Dialog dialog("Test", "Test");
    auto *made = dialog.add(new QDateEdit({2026, 2, 6}));
    made->setDisplayFormat("dd/MM/yyyy");
    takeWrittenDates(made);
    QLineEdit *name = dialog.add(textField("Name"));
    int taken = 0;
    dialog.addOkCancel([&] { return ++taken, false; });
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    made->setFocus();
    for (const Qt::Key left : {Qt::Key_Return, Qt::Key_Tab}) {
        QTest::keyClicks(made, "31/4/26");
        QTest::keyClick(made, left);
        EXPECT_EQ(made->text(), "06/02/2026");
    }
    EXPECT_EQ(taken, 0);
    EXPECT_TRUE(name->hasFocus()) << "the next keys are for that";
    EXPECT_THAT(user.seen(), testing::Contains("\"31/4/26\" can't be read as a date, so 06/02/2026 stays."));
}

// Swedes write "12/3/26" for 12 March, though their dates begin with the year.
TEST(DateField, TakesNothingThatMayBeTwoDates)
{
    for (const auto &[region, format, typed] : {std::tuple("sv_SE", "yyyy-MM-dd", "12/3/26"),
                                                {"zh_CN", "yyyy/M/d", "12"},
                                                {"en_US", "M/d/yyyy", "25-07-14"}}) {
        QDateEdit field({2026, 2, 6});
        field.setLocale(QLocale(region));
        field.setDisplayFormat(format);
        takeWrittenDates(&field);
        field.selectAll();
        QTest::keyClicks(&field, typed);
        EXPECT_TRUE(field.text().startsWith(typed)) << field.text().toStdString();
        EXPECT_EQ(field.date(), QDate(2026, 2, 6));
    }
}

// The code's first digit shows the same date, or February has no such day.
TEST(DateField, GoesOnWhereACodeWasTakenOutAgain)
{
    for (const auto &[before, code, behind, shown] :
         {std::tuple("", "6-4711", "7", "7/02/2026"), {"31", "4711", "/5", "31/05/2026"}}) {
        QDateEdit field({2026, 2, 6});
        field.setDisplayFormat("d/MM/yyyy");
        takeWrittenDates(&field);
        field.setSelectedSection(QDateTimeEdit::DaySection);
        QTest::keyClicks(&field, before);
        auto &line = *field.findChild<QLineEdit *>();
        const QString text = line.text();
        const int marked = line.selectionLength();
        QTest::keyClicks(&field, code);
        line.setText(text);
        line.setSelection(0, marked);
        QTest::keyClicks(&field, behind);
        EXPECT_EQ(field.text(), shown);
    }
}

// By its menu: Select All, then Paste.
TEST(DateField, TakesADateThatIsPastedOverAllOfIt)
{
    QDateEdit field({2026, 2, 6});
    field.setDisplayFormat("dd/MM/yyyy");
    takeWrittenDates(&field);
    auto &line = *field.findChild<QLineEdit *>();
    QGuiApplication::clipboard()->setText("31/12/2027");
    line.selectAll();
    line.paste();
    EXPECT_EQ(field.text(), "31/12/2027");
    EXPECT_EQ(field.date(), QDate(2027, 12, 31));
}

TEST(TimeField, TakesBackWhatItShows)
{
    for (const char *region : {"fr_CA", "es_MX", "es_CO", "en_US", "de_DE", "sq_AL"}) {
        QTimeEdit field({14, 30});
        field.setLocale(QLocale(region));
        field.setDisplayFormat(field.locale().timeFormat(QLocale::ShortFormat));
        const QString shown = field.text().replace(QChar::Nbsp, u' ').replace(QChar(0x202f), u' ');
        field.setTime({9, 5});
        takeWrittenDates(&field);
        field.selectAll();
        QTest::keyClicks(&field, shown);
        EXPECT_EQ(field.time(), QTime(14, 30)) << region << ": " << shown.toStdString();
    }
}

TEST(TimeField, TakesATimeByEitherClock)
{
    for (const auto &[format, typed, shown] : {std::tuple("h:mm AP", "14:30", "2:30 PM"),
                                               {"h:mm AP", "2:30", "2:30 AM"},
                                               {"HH:mm", "2:30 pm", "14:30"}}) {
        QTimeEdit field({10, 15});
        field.setLocale(QLocale::c());
        field.setDisplayFormat(format);
        takeWrittenDates(&field);
        field.selectAll();
        QTest::keyClicks(&field, typed);
        EXPECT_EQ(field.text(), shown) << typed;
    }
}

TEST(DateField, KeepsWhatIsTypedWhileItsWindowIsAwayForAMoment)
{
    const QString date = "31/12/2027";
    for (qsizetype typed = 1; typed < date.size(); ++typed) {
        QDateEdit field({2026, 2, 6});
        field.setDisplayFormat("dd/MM/yyyy");
        takeWrittenDates(&field);
        field.show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&field));
        field.selectAll();
        QTest::keyClicks(&field, date.left(typed));
        test::loseKeyboardForAMoment(field);
        QTest::keyClicks(&field, date.sliced(typed));
        EXPECT_EQ(field.text(), date) << typed;
    }
}

// The table kept them, and the cell was typed over.
TEST(Cells, LeaveTheKeysToAFieldThatIsClickedBeforeTheWindowHasThem)
{
    Dialog dialog("Cells", "Cells");
    QLineEdit *name = dialog.add(textField("Name"));
    auto *cells = dialog.add(new QTableWidget(1, 1));
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    cells->setFocus();
    cells->setCurrentCell(0, 0);
    QTest::keyClicks(cells, "5");
    test::loseKeyboardForAMoment(dialog, [name] { QTest::mouseClick(name, Qt::LeftButton); });
    EXPECT_TRUE(name->hasFocus());
    ASSERT_TRUE(cells->item(0, 0));
    EXPECT_EQ(cells->item(0, 0)->text(), "5");
}

TEST(WholeNumbers, AreMarkedByADoubleClickAndWhereAPageOpens)
{
    Dialog dialog("Numbers", "Numbers");
    auto *pages = dialog.add(new QTabWidget);
    QLineEdit *volts = textField("Volts", "4.2");
    QSpinBox *channel = spinBox("Channel", 1, 512, 1);
    pages->addTab(volts, "Volts");
    pages->addTab(channel, "Channel");
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    QTest::mouseClick(volts, Qt::LeftButton);
    EXPECT_FALSE(volts->hasSelectedText());
    for (const auto &[text, marked] : {std::pair("0.0", "0.0"),
                                       {"A at -0.25C", "-0.25C"},
                                       {"0:10:00", "00"},
                                       {"1,5", "5"},
                                       {"10.0.0.17", "17"}}) {
        volts->setText(text);
        QTest::mouseDClick(volts, Qt::LeftButton);
        QTest::mouseRelease(volts, Qt::LeftButton);
        EXPECT_EQ(volts->selectedText(), marked);
    }
    pages->setCurrentIndex(1);
    Dialog question("Question", "Asked as the page opens");
    question.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&question));
    QTest::keyClick(&question, Qt::Key_Y);
    question.hide();
    channel->setValue(12);
    dialog.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    QCoreApplication::processEvents();
    QTest::keyClicks(dialog.focusWidget(), "5");
    EXPECT_EQ(channel->value(), 5);
    pages->setCurrentIndex(0);
    pages->setCurrentIndex(1);
    QTest::keyClicks(dialog.focusWidget(), "7"); // before the page is at rest
    QCoreApplication::processEvents();
    QTest::keyClicks(dialog.focusWidget(), "1");
    EXPECT_EQ(channel->value(), 71);
}

// A 2 before it is 20. Other numbers may be meant to get one more digit.
TEST(WholeNumbers, AZeroThatNobodyTypedIsMarkedByTheFirstClickIntoItsField)
{
    Dialog dialog("Numbers", "Numbers");
    dialog.add(textField("Name"));
    QLineEdit *rate = dialog.add(textField("Rate", "0")), *volts = dialog.add(textField("Volts", "4.2"));
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    const auto clickBefore = [](QLineEdit *field) { QTest::mouseClick(field, Qt::LeftButton, {}, {3, 5}); };
    clickBefore(rate);
    QTest::keyClicks(rate, "2");
    EXPECT_EQ(rate->text(), "2");
    clickBefore(volts);
    EXPECT_FALSE(volts->hasSelectedText());
    rate->setText("0");
    clickBefore(rate);
    QTest::lastMouseTimestamp += QApplication::doubleClickInterval() + 1;
    clickBefore(rate);
    QTest::keyClicks(rate, "3");
    EXPECT_EQ(rate->text(), "30") << "the second click places the cursor";
}

TEST(QuickClicks, NeverStartWhatOneOfThemHasStopped)
{
    constexpr int quickly = 400, slowly = 0; // before the next click would come
    bool isOn = false;
    QPushButton *both = button("StartStop", "&Start or stop", [&] { isOn = !isOn; });
    ignoreQuickStarts(*both, [&] { return !isOn; });
    const std::unique_ptr<QWidget> window(row({both}));
    window->show();
    for (const auto &[pace, isOnThen] : {std::pair(slowly, true),
                                         {quickly, false},
                                         {quickly, false},
                                         {quickly, false},
                                         {slowly, true},
                                         {slowly, false}}) {
        QTest::lastMouseTimestamp -= pace;
        test::click(*window, "StartStop");
        EXPECT_EQ(isOn, isOnThen);
    }
    both->setFocus();
    test::press(*window, Qt::Key_Space);
    EXPECT_TRUE(isOn);
    ASSERT_TRUE(QTest::qWaitForWindowActive(window.get()));
    for (int times = 0; times < 2; ++times) {
        test::press(*window, Qt::Key_S, Qt::AltModifier);
        EXPECT_FALSE(isOn);
    }
    const int interval = QApplication::doubleClickInterval();
    QApplication::setDoubleClickInterval(0); // a key that is held down repeats later than that
    QTest::simulateEvent(window->windowHandle(), true, Qt::Key_S, Qt::AltModifier, {}, true);
    EXPECT_FALSE(both->isDown() || isOn);
    QApplication::setDoubleClickInterval(interval);
}

TEST(QuickClicks, CountOnceOneOfThemHasClosedAMenuBesideThem)
{
    QPushButton suspend("Suspend");
    const QSignalSpy clicked(&suspend, &QPushButton::clicked);
    suspend.show();
    QMenu menu;
    menu.addAction("Resume");
    menu.popup(suspend.mapToGlobal(QPoint(0, 2 * suspend.height())));
    const QPoint place = suspend.mapToGlobal(suspend.rect().center());
    for (QWidget *window : {static_cast<QWidget *>(&menu), static_cast<QWidget *>(&suspend)}) {
        QTest::mouseClick(window->windowHandle(), Qt::LeftButton, {}, window->mapFromGlobal(place));
        QTest::lastMouseTimestamp -= QTest::mouseDoubleClickInterval;
    }
    EXPECT_FALSE(menu.isVisible());
    EXPECT_EQ(clicked.count(), 1);
}

void drag(QWidget &widget, QPoint from, QPoint way)
{
    constexpr int moves = 8;
    QWindow *window = widget.window()->windowHandle();
    const QPoint place = widget.mapTo(widget.window(), from);
    QTest::mousePress(window, Qt::LeftButton, {}, place);
    for (int move = 1; move <= moves; ++move)
        QTest::mouseMove(window, place + way * move / moves);
    QTest::mouseRelease(window, Qt::LeftButton, {}, place + way);
}

TEST(SlippedClicks, MeanWhatWasPressed)
{
    constexpr QPoint slip(3, 12);
    auto *model = new TableModel({{.title = "Step", .cell = [](int row) { return QString::number(row); }}});
    model->refresh(4);
    Dialog dialog("JumpTo", "Jump to");
    QTableView *steps = dialog.add(tableView("steps", model));
    dialog.add(radioButton("one", "Selected Channel", true));
    QRadioButton *all = dialog.add(radioButton("all", "All Active Channels"));
    QLineEdit *name = dialog.add(textField("name", "Cell 7"));
    auto *slider = dialog.add(new QSlider(Qt::Horizontal));
    dialog.show();

    const QPoint second = steps->visualRect(model->index(1, 0)).center();
    drag(*steps->viewport(), second, slip);
    EXPECT_EQ(steps->currentIndex().row(), 1);
    drag(*all, {8, all->height() / 2}, slip);
    EXPECT_TRUE(all->isChecked());
    QString chosen;
    QMenu menu;
    for (const char *entry : {"Insert Step", "Delete Step"})
        menu.addAction(entry, [&chosen, entry] { chosen += entry; });
    menu.popup({});
    drag(menu, menu.actionGeometry(menu.actions().front()).center(), slip);
    EXPECT_EQ(chosen.toStdString(), "Insert Step");

    drag(*steps->viewport(), second, {0, 2 * steps->rowHeight(1)});
    EXPECT_EQ(steps->currentIndex().row(), 3) << "it was dragged";
    for (const bool isReadOnly : {false, true}) {
        name->setReadOnly(isReadOnly);
        name->deselect();
        drag(*name, {4, name->height() / 2}, {12, 0});
        EXPECT_NE(name->selectedText(), "") << "letters are narrow";
    }
    for (int times = 0; times < 2; ++times) {
        const int before = slider->value();
        drag(*slider, {8, slider->height() / 2}, {4, 0});
        EXPECT_GT(slider->value(), before) << "also right behind the last time";
        QTest::lastMouseTimestamp -= QTest::mouseDoubleClickInterval;
    }
}

TEST(SlippedClicks, MoveAWindowInAWindowByEachPixel)
{
    constexpr QPoint title(150, 12), small(-9, 3);
    QMdiArea area;
    area.resize(600, 400);
    area.show();
    QMdiSubWindow *chart = area.addSubWindow(new QWidget);
    chart->setGeometry(20, 20, 300, 200);
    chart->show();
    QTest::mouseMove(area.windowHandle(), chart->pos() + title);
    drag(*chart, title, small);
    EXPECT_EQ(chart->pos(), QPoint(20, 20) + small);
}

// As they wait there while the program is busy, or come at once from afar.
TEST(Keys, ReachTheFieldBehindItsListOfProposalsAlsoOnceThatHasClosed)
{
    const std::unique_ptr<QLineEdit> name(textField("Name"));
    QCompleter proposals({"QuickCheck.000"});
    name->setCompleter(&proposals);
    name->show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(name.get()));
    QTest::keyClicks(name.get(), "Quick");
    ASSERT_TRUE(proposals.popup()->isVisible());
    for (const char letter : {'B', '4', '2'})
        QTest::keyClick(proposals.popup()->windowHandle(), letter);
    EXPECT_TRUE(test::eventually([&] { return name->text() == "QuickB42"; })) << name->text().toStdString();
}

TEST(Look, KeepsTheWheelOffTheFieldsAndHasIcons)
{
    CellDialog dialog;
    QWheelEvent wheel({5, 5}, {5, 5}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(dialog.chemistry, &wheel);
    EXPECT_EQ(dialog.chemistry->currentIndex(), 0);
    EXPECT_FALSE(icon("document-print").pixmap(22).isNull());
    EXPECT_LT(readableOn(Qt::white, Qt::yellow).green(), 170);
    EXPECT_EQ(readableOn(Qt::white, Qt::blue), Qt::blue);
}

// What is typed next would go to the field under the pointer.
TEST(Look, KeepsTheKeyboardWhereItIsWhenTheWheelTurns)
{
    CellDialog dialog;
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    dialog.mass->setFocus();
    QWheelEvent wheel({5, 5}, {5, 5}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QSpontaneKeyEvent::setSpontaneous(&wheel);
    qApp->notify(dialog.chemistry, &wheel);
    EXPECT_TRUE(dialog.mass->hasFocus());
}

TEST(InputMethod, TakesTheKeysOnlyWhereATextIsWritten)
{
    CellDialog dialog;
    TileGrid tiles(
        "Cells", 1, [](int) { return Tile(); }, Qt::AlignLeft);
    tiles.arrange(1, 1);
    QPlainTextEdit messages;
    messages.setReadOnly(true);
    QSpinBox cycles;
    QLineEdit time;
    time.setInputMask("99:99");
    QTableWidget names(1, 1);
    names.setCurrentCell(0, 0);
    QDateEdit date;
    date.setDisplayFormat("d MMM yyyy");
    EXPECT_TRUE(test::takesInputMethod(test::child(dialog, "NameEdit")));
    EXPECT_TRUE(test::takesInputMethod(names));
    EXPECT_TRUE(test::takesInputMethod(date)) << "a month may have an accent";
    date.setDisplayFormat("yyyy-MM-dd");
    EXPECT_FALSE(test::takesInputMethod(date));
    EXPECT_FALSE(test::takesInputMethod(time)) << "a Chinese colon is lost there";
    EXPECT_FALSE(test::takesInputMethod(*dialog.mass));
    EXPECT_FALSE(test::takesInputMethod(cycles));
    EXPECT_FALSE(test::takesInputMethod(tiles)) << "a scanned command must reach its window";
    EXPECT_FALSE(test::takesInputMethod(messages)) << "also behind a click there";
}

TEST(Dialog, LetsTheBoardsBePolledWhileItIsModal)
{
    int polls = 0;
    CellDialog dialog;
    platform::setWhileAsking([&] { ++polls == 3 ? dialog.accept() : void(); });
    EXPECT_TRUE(runModal(dialog));
    platform::setWhileAsking({});
}

TEST(ProcessEvents, LeavesTimeBetweenTwoEventsButNotInsideAHandlerNorAfterTheEnd)
{
    QProcess program;
    program.start(platform::programPath("event_turns"), {});
    ASSERT_TRUE(program.waitForFinished());
    EXPECT_EQ(program.readLine().trimmed(), "ab-c-d-");
    program.readLine();
    EXPECT_EQ(program.readAll(), "");
}

// With them the laboratory's own libraries read numbers, and the makers' ones.
TEST(RunProgram, LeavesThePointInNumbersToTheLibrariesOfOthers)
{
    QProcess program;
    program.setProgram("env");
    program.setArguments(
        {"LC_ALL=C.UTF-8", platform::programPath("event_turns")}); // each machine has this one
    program.start();
    ASSERT_TRUE(program.waitForFinished());
    EXPECT_EQ(program.readAll().split('\n').value(1), "C");
}

// As one that was piped to a program which a Ctrl+C has ended.
TEST(RunProgram, OutlivesWhoeverReadsItsMessages)
{
    const QString program = platform::programPath("event_turns");
    EXPECT_EQ(QProcess::execute("bash", {"-o", "pipefail", "-c", "\"$0\" | true", program}), 0);
}

// Natively on Wayland a message can vanish behind the window that it blocks.
TEST(RunProgram, PrefersXwaylandToWayland)
{
    QProcessEnvironment desktop = QProcessEnvironment::systemEnvironment();
    desktop.remove("QT_QPA_PLATFORM");
    desktop.insert("XDG_SESSION_TYPE", "wayland");
    desktop.insert("DISPLAY", "none");
    QProcess program;
    program.setProcessEnvironment(desktop);
    program.start(platform::programPath("event_turns"), {});
    ASSERT_TRUE(program.waitForFinished());
    EXPECT_THAT(program.readAllStandardError().toStdString(),
                testing::StartsWith("qt.qpa.xcb: could not connect"));
}

TEST(AlarmWindow, TakesClicksBesideAModalWindow)
{
    for (const bool alarmFirst : {true, false}) {
        int clicks = 0;
        Dialog alarm("alarm", "Alarm");
        QPushButton *mute = alarm.addButton("MuteBtn", "Mute", [&] { ++clicks; });
        makeAlarmWindow(alarm);
        CellDialog modal;
        modal.setModal(true);
        alarmFirst ? (alarm.show(), modal.show()) : (modal.show(), alarm.show());
        test::processEventsFor(std::chrono::milliseconds(20));
        QTest::mouseClick(alarm.windowHandle(), Qt::LeftButton, {}, mute->mapTo(&alarm, QPoint(5, 5)));
        EXPECT_EQ(clicks, 1) << alarmFirst;
        modal.close();
        EXPECT_TRUE(alarm.isVisible() && alarm.windowHandle()->isVisible());
    }
}

TEST(AlarmWindow, IsAnsweredByNoKeyThatWasMeantForAnotherWindow)
{
    int clicks = 0;
    Dialog alarm("alarm", "Alarm");
    alarm.addButton("MuteBtn", "Mute", [&] { ++clicks; });
    makeAlarmWindow(alarm);
    alarm.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&alarm));
    for (const Qt::Key key : {Qt::Key_Space, Qt::Key_Return})
        test::press(alarm, key);
    EXPECT_EQ(clicks, 0);
    test::press(alarm, Qt::Key_Tab);
    test::press(alarm, Qt::Key_Space);
    EXPECT_EQ(clicks, 1);
}

TEST(WindowSlot, OpensOneWindowAndTellsWhenItIsClosed)
{
    int made = 0;
    WindowSlot slot;
    const auto make = [&] { return ++made, new CellDialog; };
    slot.open(make);
    slot.open(make);
    ASSERT_TRUE(slot.isVisible());
    slot.window<CellDialog>()->reject();
    EXPECT_FALSE(slot.isVisible());
    slot.open(make);
    test::processEventsFor(std::chrono::milliseconds(1));
    EXPECT_EQ(std::pair(made, slot.isVisible()), std::pair(2, true));

    WindowSlot second, third;
    second.open(make, Qt::NonModal);
    third.open(make, Qt::NonModal);
    const QPoint first = slot.window()->pos(), step = second.window()->pos() - first;
    EXPECT_GT(std::min(step.x(), step.y()), 10) << "it hides the first";
    EXPECT_EQ(third.window()->pos() - first, step * 2);

    QMainWindow mainWindow;
    mainWindow.show();
    second.close();
    second.open(make, Qt::NonModal);
    EXPECT_EQ(second.window()->windowHandle()->transientParent(), mainWindow.windowHandle())
        << "a click on the main window hides it";
    slot.close();
    slot.open(make);
    EXPECT_EQ(slot.window()->windowHandle()->transientParent(), mainWindow.windowHandle())
        << "minimised by itself it would lock the main window unseen";
}

TEST(Table, TellsOnlyOfChangedCellsAndEditsThroughItsColumns)
{
    QStringList states{"Active", "Problem", "Starting"};
    const auto store = [&](int row, const QString &text) { return states[row] = text, true; };
    auto *model = new TableModel({
        {.title = "Channel",
         .cell = [](int row) { return QString::number(row + 1); },
         .alignment = Qt::AlignRight},
        {.title = "State",
         .cell = [&](int row) { return Cell(states[row], row == 1 ? Qt::red : Qt::yellow, Qt::white); },
         .store = store,
         .choices =
             [](int) {
                 return QStringList{"Active", "Suspended"};
             },
         .widest = "Suspended"},
    });
    model->refresh(3);
    Dialog dialog("Table", "Channels");
    QTableView *view = dialog.add(tableView("grid", model));
    test::lookAt(dialog);

    QSignalSpy changes(model, &TableModel::dataChanged);
    states[2] = "Active";
    model->refresh(3);
    ASSERT_EQ(changes.size(), 1);
    EXPECT_EQ(changes[0][0].toModelIndex(), model->index(2, 1));

    view->setCurrentIndex(model->index(0, 1));
    view->edit(view->currentIndex());
    QWidget &list = test::child(dialog, "cellChoice");
    QTest::keyClicks(&list, "sus");
    QTest::keyClick(&list, Qt::Key_S, Qt::AltModifier);
    EXPECT_EQ(model->index(0, 1).data().toString(), "Suspended") << "\"&Save\" would miss it";
    QTest::keyClick(&list, Qt::Key_Up);
    QTest::keyClick(&list, Qt::Key_Tab);
    EXPECT_EQ(model->index(0, 1).data().toString(), "Active");
    EXPECT_EQ(view->currentIndex(), model->index(1, 1)) << "the next cell that can be edited";
}

TEST(ChoiceList, KeepsItsEntryBehindANameThatItLacksAndSaysSo)
{
    const test::Operator user;
    Dialog dialog("Choice", "Mode");
    QComboBox *list = dialog.add(choice("Mode", {"None", "Charge", "Discharge"}));
    dialog.add(textField("Name"));
    test::lookAt(dialog);
    for (const auto &[keys, gap] : {std::pair("dsicharge", 120), {"CHARGER.CMD", 1}}) {
        list->setFocus();
        test::scan(dialog, keys, gap);
        test::press(dialog, Qt::Key_Tab);
        EXPECT_EQ(list->currentText(), "None") << keys;
    }
    ASSERT_EQ(user.seen().size(), 1) << "a scanned code isn't meant for the list";
    EXPECT_TRUE(user.seen()[0].contains("dsicharge"));
}

TEST(ChoiceList, ANameThatItLacksIsToldBeforeAButtonActsButKeepsNobodyFromLeaving)
{
    const test::Operator user;
    Dialog dialog("Choice", "Mode");
    QComboBox *list = dialog.add(choice("Mode", {"None", "Charge", "Discharge"}));
    dialog.addOkCancel();
    test::lookAt(dialog);
    const std::vector<std::function<void()>> attempts = {
        [&] { test::press(dialog, Qt::Key_Return); }, [&] { test::click(dialog, "OKBtn"); },
        [&] { test::click(dialog, "CancelBtn"); }, [&] { test::press(dialog, Qt::Key_Escape); }};
    for (const auto &leave : attempts) {
        dialog.show();
        list->setFocus();
        test::scan(dialog, "dsicharge", 120);
        leave();
        EXPECT_EQ(dialog.isVisible(), &leave - attempts.data() < 2);
    }
    EXPECT_EQ(user.seen().size(), 2);
}

// By Alt and its letter: what stops a test may be in it.
TEST(ChoiceList, ANameThatItLacksKeepsNobodyFromAMenu)
{
    const test::Operator user;
    QMainWindow window;
    int suspensions = 0;
    QMenu &menu = *window.menuBar()->addMenu("&Test");
    menu.addAction("S&uspend", [&] { ++suspensions; });
    QComboBox *list = choice("Mode", {"None", "Charge", "Discharge"});
    window.setCentralWidget(list);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    list->setFocus();
    test::scan(window, "dsicharge", 120);
    QTest::keyClick(&window, Qt::Key_T, Qt::AltModifier);
    ASSERT_TRUE(menu.isVisible());
    QTest::keyClick(&menu, Qt::Key_U);
    EXPECT_EQ(suspensions, 1);
    EXPECT_THAT(user.seen(), ElementsAre());
}

TEST(ChoiceList, ALetterGoesOnOnlyFromANameThatBeginsSo)
{
    Dialog dialog("Choice", "Type");
    QComboBox *list = dialog.add(choice("Type", {"Charge", "Discharge", "Rest", "Do1", "Chg Func"}));
    test::lookAt(dialog);
    for (const auto &[shown, letter, found] :
         {std::tuple("Charge", 'c', "Chg Func"), {"Rest", 'd', "Discharge"}, {"Do1", 'c', "Charge"}}) {
        list->setCurrentText(shown);
        QTest::keyClick(list, letter);
        EXPECT_EQ(list->currentText(), found) << shown;
    }
}

TEST(ChoiceList, KeepsWhatIsTypedWhileItsWindowIsAwayForAMoment)
{
    Dialog dialog("Choice", "Type");
    QComboBox *list = dialog.add(choice("Type", {"None", "Charge", "Discharge"}));
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    QTest::keyClicks(list, "dis");
    test::loseKeyboardForAMoment(dialog);
    QTest::keyClicks(list, "charge");
    EXPECT_EQ(list->currentText(), "Discharge");
}

TEST(ChoiceList, IsSearchedAnewBehindAnotherWindowAndALongerWhileOutside)
{
    Dialog dialog("Choice", "Type"), other("Other", "Other");
    QComboBox *list = dialog.add(choice("Type", {"None", "Charge", "Discharge"}));
    QWindow notice;
    dialog.show();
    for (const bool isOutside : {false, true}) {
        ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
        QTest::keyClicks(list, "dis");
        if (isOutside) {
            notice.show();
            notice.requestActivate();
            test::processEventsFor(std::chrono::milliseconds(1200));
        } else {
            other.show();
            ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
        }
        dialog.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
        QTest::keyClicks(list, "charge");
        EXPECT_EQ(list->currentText(), "Charge");
    }
}

TEST(ChoiceList, IsSearchedAlikeWhileItIsOpenAndAnewEachTime)
{
    Dialog dialog("Choice", "Type");
    QComboBox *list = dialog.add(choice("Type", {"None", "Charge", "Discharge", "Rest"}));
    test::lookAt(dialog);
    for (const auto &[keys, found] :
         {std::pair("dis", "Discharge"), {"charge", "Charge"}, {"rext", "Charge"}}) {
        list->showPopup();
        QTest::keyClicks(list->view(), keys);
        QTest::keyClick(list->view(), Qt::Key_Return);
        EXPECT_EQ(list->currentText(), found);
        EXPECT_EQ(list->view()->isVisible(), *keys == 'r') << "no entry begins so";
    }
    list->hidePopup();
}

TEST(ChoiceList, TakesOnlyAMarkedEntryWhileItIsOpen)
{
    Dialog dialog("ChoiceDialog", "Choice");
    QComboBox *list = dialog.add(choice("Type", {"Charge", "Discharge"}, -1));
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    list->showPopup();
    QTest::keyClick(list->view(), Qt::Key_Return);
    EXPECT_EQ(list->currentText(), "");
    QTest::keyClick(list->view(), Qt::Key_Down);
    QTest::keyClick(list->view(), Qt::Key_Return);
    EXPECT_EQ(list->currentText(), "Charge");
}

struct ChannelWindow : QMainWindow {
    ChannelWindow()
    {
        const auto drive = [this] { driven.push_back(channel->value()); };
        const auto stop = [this] { ++stops; };
        QMenu &menu = *menuBar()->addMenu("&Commands");
        menu.addAction(action(this, {.name = "mnuStart", .caption = "&Start", .keys = Qt::Key_F2}, drive));
        menu.addAction(action(this, {.name = "mnuStop", .caption = "S&top"}, stop));
        setCentralWidget(
            row({channel, button("StartBtn", "&Start", drive), button("StopBtn", "S&top", stop)}));
        show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(this));
    }

    void typeOver(const char *number) const
    {
        test::click(*channel, "qt_spinbox_lineedit");
        QTest::keyClicks(channel, number);
    }

    StepBox *channel = new StepBox("Channel", 1, 16, 3);
    std::vector<int> driven;
    int stops = 0;
};

TEST(StepBox, TakesAWholeNumberBeforeACommandActs)
{
    const test::Operator user;
    ChannelWindow window;
    const auto chooseInMenu = [&](Qt::Key letter) {
        QTest::keyClick(&window, Qt::Key_C, Qt::AltModifier);
        QTest::keyClick(QApplication::activePopupWidget(), letter);
    };
    const std::function<void()> starts[] = {[&] { test::click(window, "StartBtn"); },
                                            [&] { QTest::keyClick(&window, Qt::Key_F2); },
                                            [&] { chooseInMenu(Qt::Key_S); }};
    for (const auto &start : starts) {
        window.channel->setValue(3);
        window.typeOver("40");
        start();
        EXPECT_THAT(std::exchange(window.driven, {}), ElementsAre());
        EXPECT_TRUE(window.channel->hasFocus());
        QTest::keyClicks(window.channel, "14"); // over the old one, which is marked
        EXPECT_EQ(window.channel->value(), 3);
        start();
        EXPECT_THAT(std::exchange(window.driven, {}), ElementsAre(14));
    }
    EXPECT_EQ(user.seen(), QStringList(3, "There is no 40. Enter a number from 1 to 16. It stays at 3."));
    window.typeOver("1");
    for (const Qt::Key next : {Qt::Key_5, Qt::Key_6}) {
        QTest::keyClick(&window, Qt::Key_F2);
        QTest::keyClick(window.channel, next); // in place of the one before it
    }
    EXPECT_THAT(std::exchange(window.driven, {}), ElementsAre(1, 5));
    window.channel->setValue(14);
    QTest::keyClick(window.channel, Qt::Key_6);
    EXPECT_EQ(window.channel->text(), "6") << "in place of what the program has set";

    for (const auto &stop : {std::function([&] { test::click(window, "StopBtn"); }),
                             std::function([&] { chooseInMenu(Qt::Key_T); })}) {
        window.typeOver("40");
        stop();
        EXPECT_EQ(window.channel->text(), "14");
    }
    EXPECT_EQ(window.stops, 2);
    EXPECT_EQ(user.seen().size(), 3) << "what stops something waits for nobody";
}

// With some keyboards, as in Persia.
TEST(StepBox, TakesOtherDigits)
{
    const ChannelWindow window;
    window.typeOver("");
    QTest::sendKeyEvent(QTest::Click, window.channel, Qt::Key_5, "۵", Qt::NoModifier);
    test::click(window, "StartBtn");
    EXPECT_THAT(window.driven, ElementsAre(5));
}

TEST(StepBox, KeepsATypedNumberForTheCommandBehindAStop)
{
    ChannelWindow window;
    window.typeOver("5");
    test::click(window, "StopBtn");
    EXPECT_EQ(window.channel->value(), 3) << "which was stopped";
    test::click(window, "StartBtn");
    EXPECT_THAT(window.driven, ElementsAre(5));

    window.typeOver("6");
    window.centralWidget()->setEnabled(false); // as a window does that is about to close
    EXPECT_EQ(window.channel->value(), 5);
    window.centralWidget()->setEnabled(true);
    test::click(window, "StartBtn");
    EXPECT_THAT(window.driven, ElementsAre(5, 6));
}

TEST(StepBox, KeepsTheKeyboardBehindANumberThatIsNotThere)
{
    const test::Operator user;
    const ChannelWindow window;
    for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Return, Qt::Key_Up}) {
        window.typeOver("40");
        QTest::keyClick(window.channel, key);
        EXPECT_TRUE(window.channel->hasFocus());
        EXPECT_EQ(window.channel->value(), 3);
    }
    EXPECT_EQ(user.seen().size(), 3);
    window.typeOver("1");
    { // The window is minimised, and comes back.
        QHideEvent hide;
        QShowEvent show;
        for (QEvent *event : {static_cast<QEvent *>(&hide), static_cast<QEvent *>(&show)}) {
            QSpontaneKeyEvent::setSpontaneous(event);
            qApp->notify(window.channel, event);
        }
        EXPECT_EQ(window.channel->value(), 3);
        EXPECT_EQ(window.channel->text(), "1");
    }
    { // An alarm comes up in the middle of a number.
        QFocusEvent out(QEvent::FocusOut, Qt::ActiveWindowFocusReason);
        QApplication::sendEvent(window.channel, &out);
        EXPECT_EQ(window.channel->value(), 3);
    }
    QTest::keyClick(window.channel, Qt::Key_4);
    QTest::keyClick(window.channel, Qt::Key_Tab);
    EXPECT_EQ(window.channel->value(), 14);
}

TEST(StepBox, IsMarkedByAClickThatLeavesARefusedValue)
{
    installMessageBoxes();
    ChannelWindow window;
    QLineEdit value(&window);
    value.show();
    value.setFocus();
    QTest::keyClick(&value, Qt::Key_9);
    QObject::connect(&value, &QLineEdit::editingFinished, [] { platform::notify({"It is too high."}); });
    QTest::mousePress(&test::child<QWidget>(*window.channel, "qt_spinbox_lineedit"), Qt::LeftButton);
    QTest::mouseRelease(&window, Qt::LeftButton); // which the message gets
    QTest::keyClick(window.channel, Qt::Key_8);
    EXPECT_EQ(window.channel->text(), "8");
}

TEST(StepBox, LetsNoCommandActThatWasGivenBeforeAQuestionWasAnswered)
{
    installMessageBoxes();
    ChannelWindow window;
    QObject::connect(window.channel, &QSpinBox::valueChanged, &window, [] { mayLose("Limits", "Continue"); });
    window.typeOver("14");
    test::onceOpen("messageBox", [](QWidget &box) { QTest::keyClick(&box, Qt::Key_Escape); });
    test::click(window, "StartBtn");
    EXPECT_THAT(window.driven, ElementsAre());
    test::click(window, "StartBtn");
    EXPECT_THAT(window.driven, ElementsAre(14));
}

TEST(Table, TakesATypedNumberOnlyAsAWhole)
{
    QStringList chosen(4, "None"), free{"None"};
    for (int channel = 2; channel <= 32; ++channel)
        free << QString::number(channel);
    auto *model =
        new TableModel({{.title = "Channel",
                         .cell = [&](int row) { return chosen[row]; },
                         .store = [&](int row, const QString &text) { return chosen[row] = text, true; },
                         .choices = [&](int) { return free; }}});
    model->refresh(int(chosen.size()));
    Dialog dialog("Table", "Channels");
    QTableView *view = dialog.add(tableView("grid", model));
    test::lookAt(dialog);
    view->edit(model->index(0, 0));
    for (const char *keys : {"1", "13", "35", "35\b1"}) {
        test::scan(dialog, keys, 1500); // each key behind a pause
        QTest::keyPress(view->indexWidget(view->currentIndex()), Qt::Key_Tab);
    }
    EXPECT_EQ(chosen, (QStringList{"None", "13", "None", "31"})) << "1 and 35 aren't free";
}

QString textOver(const Chart &chart)
{
    QString text;
    for (const QObject *part : chart.findChildren<QObject *>()) {
        if (part->inherits("QCPItemText") && part->property("visible").toBool())
            text += part->property("text").toString();
    }
    return text;
}

TEST(Chart, FollowsItsPointsUntilItIsZoomed)
{
    Dialog dialog("Chart", "Chart");
    Chart &chart = *dialog.add(new Chart("chart"));
    chart.setAxisTitle(Chart::Bottom, "Time (s)");
    chart.setAxisTitle(Chart::Left, "Voltage (V)");
    chart.setAxisRange(Chart::Right, 0, {});
    const int voltage = chart.addCurve({.legend = "Voltage", .width = 2});
    const int current = chart.addCurve({.legend = "Current",
                                        .color = Qt::red,
                                        .axis = Chart::Right,
                                        .inArrivalOrder = true,
                                        .mostPoints = 2});
    std::vector<QPointF> points;
    for (int second = 0; second <= 200'000; ++second)
        points.emplace_back(second, 3.7 + std::sin(second / 9000.0) / 2);
    chart.append(voltage, points);
    for (const QPointF point : {QPointF(5, 9), QPointF(150'000, 1), QPointF(20'000, 2)})
        chart.append(current, point);
    test::lookAt(dialog);
    EXPECT_EQ(chart.point(current, 0), QPointF(150'000, 1));
    EXPECT_EQ(chart.shownRange(Chart::Bottom), std::pair(0.0, 200'000.0));

    drag(dialog, {150, 80}, {9, 11}); // a click that slips
    EXPECT_EQ(textOver(chart), "");
    drag(dialog, {150, 80}, {100, 70});
    chart.append(voltage, QPointF(300'000, 3));
    EXPECT_LT(chart.shownRange(Chart::Bottom).second, 150'000);
    EXPECT_EQ(textOver(chart), "Zoomed. A double click shows everything.");
    test::lookAt(dialog, "ChartZoomed");
    QTest::mouseDClick(dialog.windowHandle(), Qt::LeftButton, {}, {200, 100});
    EXPECT_EQ(chart.shownRange(Chart::Bottom).second, 300'000);
    EXPECT_EQ(textOver(chart), "");
}

// The last seconds of a test of 700 days
TEST(Chart, ItsLabelsDifferAlsoFarFromZero)
{
    Dialog dialog("Chart", "Chart");
    Chart &chart = *dialog.add(new Chart("chart"));
    chart.setFixedWidth(400);
    chart.setAxisTitle(Chart::Bottom, "Test Time(s)");
    chart.append(chart.addCurve({}), std::vector<QPointF>{{60'480'000, 3}, {60'480'016, 4}});
    test::lookAt(dialog, "ChartFarFromZero");
    for (const QObject *part : chart.findChildren<QObject *>()) {
        if (part->property("label") != "Test Time(s)")
            continue;
        EXPECT_GE(part->property("numberPrecision").toInt(), 8);
        const QString labels = part->property("tickVectorLabels").toStringList().join(' ');
        EXPECT_LT(QFontMetrics(chart.font()).horizontalAdvance(labels), chart.width())
            << labels.toStdString();
    }
}

TEST(Chart, MakesRoomForWholeBars)
{
    Chart chart("chart");
    const int bars = chart.addCurve({.barWidth = 2});
    chart.append(bars, std::vector<QPointF>{{1, 4}, {3, 7}, {5, 2}});
    EXPECT_EQ(chart.shownRange(Chart::Bottom), std::pair(0.0, 6.0));
    EXPECT_LT(chart.shownRange(Chart::Left).first, 0.1);
    EXPECT_EQ(chart.point(bars, 1), QPointF(3, 7));
    chart.clear(bars);
    EXPECT_EQ(chart.pointCount(bars), 0);
}

TEST(FileDialog, SpeaksInStoredPaths)
{
    test::putFile("C:\\Trevik\\Procedur\\Cycle.000", "x");
    test::putFile("D:\\Lab\\Other.000", "x");
    for (const auto &[typed, chosen] : {std::pair("Cycle.000", "C:\\Trevik\\Procedur\\Cycle.000"),
                                        std::pair("Cycle", "C:\\Trevik\\Procedur\\Cycle.000"),
                                        std::pair("d:\\lab\\other.000", "D:\\Lab\\Other.000")}) {
        test::onceOpen("fileDialog", [typed](QWidget &dialog) {
            test::type(dialog, "fileNameEdit", typed);
            static_cast<QDialog &>(dialog).accept();
        });
        const FileRequest request{.start = "c:\\trevik\\procedur", .filters = {"Tests (*.999 *.000)"}};
        EXPECT_EQ(chooseFileToOpen(nullptr, request), chosen);
    }
    EXPECT_EQ(platform::storedPath("/srv/data"), "/srv/data");
}

TEST(FileDialog, OpensAFileWhoseNameWasTypedInOtherLetters)
{
    for (const char *file : {"Cycle.QWF", "Pulse\\Old.QWF", "pulse.QWF"})
        test::putFile(QString("C:\\Waveforms\\") + file, "x");
    for (const auto &[typed, chosen] : {std::pair("cycle", "Cycle.QWF"),
                                        {"CYCLE.qwf", "Cycle.QWF"},
                                        {"c:\\waveforms\\cycle", "Cycle.QWF"},
                                        {"pulse", "pulse.QWF"}}) { // not the folder
        QTimer endsComplaints;
        test::onceOpen("fileDialog", [&](QWidget &dialog) {
            endsComplaints.callOnTimeout([&] {
                if (auto *complaint = qobject_cast<QMessageBox *>(QApplication::activeModalWidget())) {
                    complaint->reject();
                    static_cast<QDialog &>(dialog).reject();
                }
            });
            endsComplaints.start(5);
            test::type(dialog, "fileNameEdit", typed);
            static_cast<QDialog &>(dialog).accept();
        });
        const FileRequest request{.start = "C:\\Waveforms\\", .filters = {"Waveforms (*.QWF)"}};
        EXPECT_EQ(chooseFileToOpen(nullptr, request), QString("C:\\Waveforms\\") + chosen) << typed;
    }
}

TEST(FileDialog, SavesUnderAnEndingThatItLists)
{
    int filter = 0;
    const FileRequest request{.filters = {"PDF files (*.pdf)", "Pictures (*.png)", "All files (*)"},
                              .defaultSuffix = "pdf",
                              .filterIndex = &filter};
    for (const auto &[chosenFilter, typed, saved] :
         {std::tuple(0, "Cell 4.2V", "C:\\Cell 4.2V.pdf"),
          std::tuple(0, "c:\\cell 4.2V", "C:\\cell 4.2V.pdf"), std::tuple(0, "Cell", "C:\\Cell.pdf"),
          std::tuple(0, "Cell.PDF", "C:\\Cell.PDF"), std::tuple(0, "Cell.png", "C:\\Cell.png"),
          std::tuple(2, "Cell 4.2V", "C:\\Cell 4.2V")}) {
        filter = chosenFilter;
        test::onceOpen("fileDialog", [typed](QWidget &dialog) {
            test::type(dialog, "fileNameEdit", typed);
            static_cast<QDialog &>(dialog).accept();
        });
        EXPECT_EQ(chooseFileToSave(nullptr, request), saved);
    }
}

TEST(FileDialog, TakesATypedEndingForTheTypeToSave)
{
    for (const auto &[typed, type, saved] :
         {std::tuple("lot7.png", 1, "C:\\lot7.png"), std::tuple("lot7.JPG", 1, "C:\\lot7.JPG"),
          std::tuple("lot7.wmf", 0, "C:\\lot7.wmf"), std::tuple("Cell 4.2V", 0, "C:\\Cell 4.2V.wmf")}) {
        int filter = 0;
        test::onceOpen("fileDialog", [typed](QWidget &dialog) {
            test::type(dialog, "fileNameEdit", typed);
            static_cast<QDialog &>(dialog).accept();
        });
        EXPECT_EQ(chooseFileToSave(nullptr, {.filters = {"Metafiles (*.wmf)", "Pictures (*.png *.jpg)"},
                                             .endsAsFilter = true,
                                             .filterIndex = &filter}),
                  saved);
        EXPECT_EQ(filter, type) << typed;
    }
}

TEST(FileDialog, AsksBeforeItReplacesAFileWhoseNameWasTypedInOtherLetters)
{
    test::putFile("C:\\Waveforms\\Cycle.QWF", "x");
    QString asked;
    QTimer looksForTheQuestion;
    test::onceOpen("fileDialog", [&](QWidget &dialog) {
        looksForTheQuestion.callOnTimeout([&] {
            if (auto *question = qobject_cast<QMessageBox *>(QApplication::activeModalWidget())) {
                asked = question->text();
                question->reject();
                static_cast<QDialog &>(dialog).reject();
            }
        });
        looksForTheQuestion.start(5);
        test::type(dialog, "fileNameEdit", "cycle");
        static_cast<QDialog &>(dialog).accept();
    });
    const FileRequest request{
        .start = "C:\\Waveforms\\", .filters = {"Waveforms (*.QWF)"}, .defaultSuffix = "QWF"};
    EXPECT_FALSE(chooseFileToSave(nullptr, request));
    EXPECT_TRUE(asked.contains("Cycle.QWF")) << asked.toStdString();
}

TEST(FileDialog, SavesInTheFolderThatItShows)
{
    test::putFile("C:\\A\\Cycle.QWF", "x");
    test::must(platform::makeFolders("C:\\B"));
    QTimer answers;
    test::onceOpen("fileDialog", [&](QWidget &window) {
        auto &dialog = static_cast<QFileDialog &>(window);
        answers.callOnTimeout([&, isAskedAgain = false]() mutable {
            auto *question = qobject_cast<QMessageBox *>(QApplication::activeModalWidget());
            if (!question)
                return;
            question->reject();
            if (std::exchange(isAskedAgain, true))
                return dialog.reject();
            QTimer::singleShot(0, &dialog, [&] {
                dialog.setDirectory(platform::nativePath("C:\\B"));
                static_cast<QDialog &>(dialog).accept();
            });
        });
        answers.start(5);
        test::type(dialog, "fileNameEdit", "cycle");
        static_cast<QDialog &>(dialog).accept();
    });
    const FileRequest request{.start = "C:\\A\\", .filters = {"Waveforms (*.QWF)"}, .defaultSuffix = "QWF"};
    EXPECT_EQ(chooseFileToSave(nullptr, request), "C:\\B\\Cycle.QWF");
}

TEST(FileDialog, OffersDriveCOnAFreshHome)
{
    QStringList places;
    test::onceOpen("fileDialog", [&](QWidget &window) {
        auto &dialog = static_cast<QFileDialog &>(window);
        for (const QUrl &url : dialog.sidebarUrls())
            places << platform::storedPath(url.toLocalFile());
        dialog.reject();
    });
    chooseFileToOpen(nullptr, {});
    EXPECT_THAT(places, testing::Contains(QString("C:\\")));
}

TEST(FileDialog, LooksAtNoDriveThatHangs)
{
    test::must(platform::makeFolders("D:\\Cells"));
    const QString cells = QUrl::fromLocalFile(platform::nativePath("D:\\Cells")).toString();
    for (const char *key : {"lastVisited", "history", "shortcuts"}) // as another program leaves them
        QSettings(QSettings::UserScope, "QtProject")
            .setValue(QString("FileDialog/") + key, QStringList(cells));
    slowFolder = "/drives/d";
    test::onceOpen("fileDialog", [](QWidget &dialog) { static_cast<QDialog &>(dialog).reject(); });
    chooseFileToOpen(nullptr, {.start = "C:\\"});
    EXPECT_EQ(looksFromUiThread, 0);
    slowFolder = nullptr;
}

// There may be thousands, and nothing else happens meanwhile.
TEST(FileDialog, ReadsNoFileThatItLists)
{
    test::putFile("C:\\Archive\\Cell.007", "x");
    const int reads = ::inotify_init1(IN_NONBLOCK);
    const auto close = qScopeGuard([&] { ::close(reads); });
    const QByteArray file = QFile::encodeName(platform::nativePath("C:\\Archive\\Cell.007"));
    ASSERT_GE(::inotify_add_watch(reads, file.constData(), IN_ACCESS), 0);
    test::onceOpen("fileDialog", [](QWidget &dialog) {
        const auto &files = test::child<QTreeView>(dialog, "treeView");
        EXPECT_TRUE(test::eventually([&] { return files.model()->rowCount(files.rootIndex()) == 1; }));
        static_cast<QDialog &>(dialog).reject();
    });
    chooseFileToOpen(nullptr, {.start = "C:\\Archive\\"});
    inotify_event read{};
    EXPECT_LT(::read(reads, &read, sizeof read), 0);
}

TEST(FileDialog, BeginsAboveAFolderThatIsNotThere)
{
    test::putFile("C:\\Trevik\\Lab1\\System.ini", "x");
    test::onceOpen("fileDialog", [&](QWidget &window) {
        auto &dialog = static_cast<QFileDialog &>(window);
        EXPECT_EQ(platform::storedPath(dialog.directory().path()), "C:\\Trevik\\Lab1");
        EXPECT_EQ(dialog.findChild<QLineEdit *>("fileNameEdit")->text(), "");
        dialog.reject();
    });
    chooseFilesToOpen(nullptr, {.start = "C:\\Trevik\\Lab1\\Active\\"});
}

TEST(TileGrid, KeepsItsTileWhenClickedBesideThem)
{
    TileGrid grid(
        "Cells", 2, [](int) { return Tile(); }, Qt::AlignLeft);
    grid.arrange(2, 1);
    grid.setTileSize({50, 50});
    grid.show();
    const QPoint second(75, 25), beside(75, 100);
    for (const QPoint &place : {second, beside}) {
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, place);
        EXPECT_THAT(grid.selectedTiles(), ElementsAre(1));
    }
}

TEST(LongWork, GivesItsValueUnlessItIsCancelled)
{
    EXPECT_EQ(runLongWork(nullptr, "Adding", [](Progress &) { return 7; }), 7);

    test::onceOpen("progressWindow", [](QWidget &window) {
        test::lookAt(window);
        test::click(window, "CancelBtn");
    });
    const auto endless = [](Progress &progress) {
        for (progress.done = 0.4; !progress.cancelled;)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return 7;
    };
    EXPECT_EQ(runLongWork(nullptr, "Reading Cell 12.003", endless), std::nullopt);

    test::onceOpen("progressWindow", [](QWidget &window) { test::click(window, "CancelBtn"); });
    ProgressBox box(nullptr, "Laying out the pages");
    while (box.goOn(0.4)) {
    }
}

} // namespace
