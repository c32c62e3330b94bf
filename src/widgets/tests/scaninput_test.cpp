#include "widgets/fields/scans/scaninput.h"

#include "platform/messages.h"
#include "platform/notices.h"
#include "testing/windows/scan.h"
#include "testing/windows/windows.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/stepbox.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/messageboxes.h"

#include <QMenu>
#include <QMessageBox>
#include <QPushButton>
#include <QTableWidget>
#include <QTest>

using namespace widgets;

namespace {

class Scans : public testing::Test
{
protected:
    Scans()
    {
        window.addButton("SaveBtn", "Save", [this] { ++pressed; })->setFocus();
        new ScanInput(window, 2000,
                      {.scanned = [this](const QString &code) { codes << code; },
                       .textBegins = {},
                       .isCode = [](const QString &) { return true; },
                       .collected = [this](const QString &text) { collected = text; }});
        window.show();
        EXPECT_TRUE(test::eventually([&] { return window.isActiveWindow(); }));
    }

    Dialog window{"Scans", "Scans"};
    QStringList codes;
    QString collected;
    int pressed = 0;
};

TEST_F(Scans, ComeWholeAndOnceWithAndWithoutEnter)
{
    QStringList cells;
    for (int cell = 1; cell <= 20; ++cell)
        cells << QString("CELL %1-ABCDEF").arg(cell, 4, 10, QChar(u'0')); // 16 characters
    for (const int gapMs : {0, 5, 50}) {
        for (const char *ending : {"", "\r"}) {
            codes.clear();
            QStringList typed = cells;
            for (QString &each : typed)
                each += ending;
            test::scanSeveral(window, typed, gapMs, 1000);
            EXPECT_TRUE(test::eventually([&] { return codes.size() >= cells.size(); }));
            EXPECT_EQ(codes, cells) << gapMs << " ms, ending of " << strlen(ending);
            EXPECT_EQ(collected, "");
        }
    }
    EXPECT_EQ(pressed, 0);
}

TEST_F(Scans, KeepWhatIsTypedByHandUntilEnterOrEscape)
{
    test::scan(window, "X17", 200);
    EXPECT_EQ(collected, "X17");
    test::press(window, Qt::Key_Escape);
    EXPECT_EQ(collected, "");
    test::scan(window, "Y8\r", 200);
    EXPECT_TRUE(test::eventually([&] { return !codes.isEmpty(); }));
    EXPECT_EQ(codes, QStringList("Y8"));
}

// Behind a notice of the desktop, or a keyboard on the screen.
TEST_F(Scans, KeepWhatIsTypedWhileTheirWindowIsAwayForAMoment)
{
    test::scan(window, "01");
    test::loseKeyboardForAMoment(window);
    test::scan(window, "2\r", 200);
    EXPECT_TRUE(test::eventually([&] { return !codes.isEmpty(); }));
    EXPECT_EQ(codes, QStringList("012"));
}

TEST_F(Scans, AreCorrectedByHand)
{
    test::scan(window, "A16");
    QTest::sendKeyEvent(QTest::Click, window.focusWidget(), Qt::Key_Delete, "\x7F", Qt::NoModifier);
    test::press(window, Qt::Key_Backspace);
    test::scan(window, "7\r");
    test::scan(window, "CELL-16\b7\r"); // behind a lag
    EXPECT_TRUE(test::eventually([&] { return codes.size() > 1; }));
    EXPECT_EQ(codes, QStringList({"A17", "CELL-17"}));
}

TEST_F(Scans, BeginBehindAPause)
{
    for (const char *code : {"CELL-7\r", "CELL-8"}) {
        test::scanSeveral(window, {"x", code}, 10, 900);
        EXPECT_TRUE(test::eventually([&] { return !codes.isEmpty(); }));
        EXPECT_EQ(codes, QStringList(QString(code).trimmed()));
        codes.clear();
    }
}

// A scanner is a keyboard of the United States, whatever letters the desktop writes. These are Russian,
// Greek, Persian, whose B can't be seen, Hebrew and Thai.
TEST_F(Scans, AreReadWhereOtherLettersAreWritten)
{
    QObject hearer;
    QStringList heard;
    ScanInput::takeEverywhere(&hearer,
                              {.ending = QRegularExpression(R"(\d*\.CHANNEL$|\w+\.CMD$)"),
                               .scanned = [&](const QString &code, const QWidget *) { heard << code; }});
    ScanInput::leaveCodesTo(window);
    for (const auto &[code, letters] : {std::pair("Suspend.CMD", "ЫгызутвюСЬВ"),
                                        {"CELL-07/B", "ΨΕΛΛ-07/Β"},
                                        {"LAB-07.2", "«ؤ\u200c-۰۷.۲"},
                                        {"SUSPEND.CMD", "SUSPENDץCMD"},
                                        {"0815-X", "จคๅถข)"}}) {
        for (const QString ending : {"", "\r"}) {
            codes.clear();
            test::typeAbroad(window, code + ending, letters + ending);
            EXPECT_TRUE(test::eventually([&] { return !codes.isEmpty(); }));
            EXPECT_EQ(codes, QStringList(code));
        }
    }

    Dialog other("Other", "Other");
    QLineEdit &field = *other.add(textField("NameEdit"));
    field.setText("Проба");
    other.show();
    field.setFocus();
    test::typeAbroad(other, "00000012.CHANNEL", "00000012юСРФТТУД");
    EXPECT_TRUE(test::eventually([&] { return !heard.isEmpty(); }));
    EXPECT_EQ(heard, QStringList("00000012.CHANNEL"));
    EXPECT_EQ(field.text(), "Проба");
}

// Where nothing but codes is written.
TEST_F(Scans, MayBeShortOrTypedByHandWhereOtherLettersAreWritten)
{
    constexpr int humanMs = 150;
    test::typeAbroad(window, "Suspend.CMD\r", "ЫгызутвюСЬВ\r", humanMs);
    test::typeAbroad(window, "AB12\r", "ФИ12\r");
    EXPECT_TRUE(test::eventually([&] { return codes.size() > 1; }));
    EXPECT_EQ(codes, QStringList({"Suspend.CMD", "AB12"}));
}

// A wireless scanner wakes up behind its first letter.
TEST_F(Scans, KeepTheirFirstLetterWhereTheScannerHesitates)
{
    for (const char *rest : {"2233\r", "22330815"}) {
        test::scanSeveral(window, {"1", rest}, 50, 290);
        EXPECT_TRUE(test::eventually([&] { return !codes.isEmpty(); }));
        EXPECT_EQ(codes, QStringList(QString("1" + QByteArray(rest)).trimmed()));
        codes.clear();
    }
}

// Its radio may pause anywhere in a code.
TEST_F(Scans, StayWholeWhereTheScannerPauses)
{
    for (const auto &[begin, end] : {std::pair("Suspe", "nd.CMD"), {"Suspend.", "CMD"}}) {
        for (const char *ending : {"", "\r"}) {
            codes.clear();
            test::scanSeveral(window, {begin, QString(end) + ending}, 10, 290);
            EXPECT_TRUE(test::eventually([&] { return !codes.isEmpty(); }));
            EXPECT_EQ(codes, QStringList("Suspend.CMD"));
        }
    }

    QObject hearer;
    QString heard;
    ScanInput::takeEverywhere(&hearer,
                              {.ending = QRegularExpression(R"(\w+\.CMD$)"),
                               .scanned = [&](const QString &code, const QWidget *) { heard = code; }});
    Dialog other("Other", "Other");
    other.addButton("OKBtn", "OK", [] {})->setFocus();
    other.show();
    test::scanSeveral(other, {"Suspend.C", "MD"}, 10, 290);
    EXPECT_TRUE(test::eventually([&] { return heard == "Suspend.CMD"; }));
}

TEST_F(Scans, AreTakenElsewhereWithTheirFirstLetterToo)
{
    QObject hearer;
    QString heard;
    ScanInput::guardAllWindows();
    ScanInput::takeEverywhere(&hearer,
                              {.ending = QRegularExpression(R"(^.*\.TrayLoc$)"),
                               .isWhole = true,
                               .scanned = [&](const QString &code, const QWidget *) { heard = code; }});
    Dialog other("Other", "Other");
    other.addButton("OKBtn", "OK", [] {})->setFocus();
    other.show();
    test::scan(other, "3"); // somebody touches a key
    test::processEventsFor(std::chrono::milliseconds(500));
    test::scanSeveral(other, {"1", "2.TrayLoc"}, 5, 290);
    EXPECT_TRUE(test::eventually([&] { return !heard.isEmpty(); }));
    EXPECT_EQ(heard, "12.TrayLoc");
}

// Where the program takes codes everywhere.
TEST_F(Scans, PressNothingElsewhereWithTheirLateEnter)
{
    QObject hearer;
    QStringList heard, unread;
    ScanInput::guardAllWindows();
    ScanInput::takeEverywhere(&hearer,
                              {.ending = QRegularExpression(R"(^.*\.CMD$)"),
                               .isWhole = true,
                               .scanned = [&](const QString &code, const QWidget *) { heard << code; },
                               .unread = [&](const QString &text) { unread << text; }});
    Dialog other("Other", "Other");
    int stored = 0;
    other.setEnterButton(other.addButton("OKBtn", "OK", [&] { ++stored; }));
    QLineEdit &field = *other.add(textField("NameEdit"));
    field.setFocus();
    other.show();
    test::scanSeveral(other, {"Ok.CMD   ", "\r"}, 5, 200);
    EXPECT_TRUE(test::eventually([&] { return !heard.isEmpty(); }));
    EXPECT_EQ(field.text(), "");
    EXPECT_EQ(stored, 0);
    EXPECT_EQ(unread, QStringList());
    test::scan(other, "001.TrayLo");
    EXPECT_TRUE(test::eventually([&] { return unread == QStringList("001.TrayLo"); }));
}

// An emergency may come without a scanner at hand.
TEST_F(Scans, CountElsewhereWhenTheyAreTypedIfTheProgramSaysSo)
{
    constexpr int humanMs = 150;
    QObject hearer;
    QStringList heard;
    ScanInput::takeEverywhere(&hearer,
                              {.ending = QRegularExpression(R"(^.*\.CMD$)"),
                               .isWhole = true,
                               .scanned = [&](const QString &code, const QWidget *) { heard << code; },
                               .typed = QRegularExpression(R"(Suspend\.CMD$)")});
    Dialog other("Other", "Other");
    int stored = 0;
    other.setEnterButton(other.addButton("OKBtn", "OK", [&] { ++stored; }));
    QLineEdit &field = *other.add(textField("NameEdit"));
    field.setFocus();
    other.show();
    test::scan(other, "4.2Suspx", humanMs);
    test::press(other, Qt::Key_Backspace);
    test::scan(other, "end.CMD\r", humanMs);
    EXPECT_TRUE(test::eventually([&] { return !heard.isEmpty(); }));
    test::processEventsFor(std::chrono::milliseconds(1200));
    test::scan(other, "Suspet\bnd.CMD\r");
    EXPECT_TRUE(test::eventually([&] { return heard.size() > 1; }));
    EXPECT_EQ(heard, QStringList({"Suspend.CMD", "Suspend.CMD"}));
    EXPECT_EQ(field.text(), "4.2");
    EXPECT_EQ(stored, 0);
}

TEST_F(Scans, LeaveAFieldAsItWas)
{
    QObject hearer;
    QString heard;
    ScanInput::takeEverywhere(&hearer,
                              {.ending = QRegularExpression(R"(\d*\.CHANNEL$)"),
                               .scanned = [&](const QString &code, const QWidget *) { heard = code; }});
    Dialog other("Other", "Other");
    auto *table = other.add(new QTableWidget(1, 1));
    table->setItem(0, 0, new QTableWidgetItem("17"));
    table->setCurrentCell(0, 0);
    table->setFocus();
    auto *number = other.add(new StepBox("Channel", 1, 99, 17));
    QLineEdit &proposal = *other.add(textField("Cycles"));
    proposal.setText("17");
    other.show();
    test::scan(other, "00000005.CHANNEL\r");
    EXPECT_TRUE(test::eventually([&] { return !heard.isEmpty(); }));
    table->setCurrentCell(-1, -1); // which would store what is being typed
    EXPECT_EQ(table->item(0, 0)->text(), "17");

    proposal.selectAll();
    for (QWidget *field : QWidgetList{number, &proposal}) {
        field->setFocus();
        test::scan(other, "00000005.CHANNEL\r");
        EXPECT_EQ(field->property("text").toString(), "17");
        QTest::keyClicks(field, "3"); // in its place
        EXPECT_EQ(field->property("text").toString(), "3");
    }
}

// A code whose first keys went to another window.
TEST_F(Scans, AreNotTakenByHalves)
{
    window.findChild<ScanInput *>()->awaitPause();
    for (int key = 0; key < 5; ++key) {
        test::scan(window, "6");
        test::processEventsFor(std::chrono::milliseconds(50));
    }
    test::scan(window, "789\r");
    EXPECT_TRUE(test::eventually([&] {
        test::processEventsFor(std::chrono::milliseconds(500));
        test::scan(window, "T17.TRAY\r");
        return !codes.isEmpty();
    }));
    EXPECT_EQ(codes.first(), "T17.TRAY");
}

TEST_F(Scans, AnswerNoQuestion)
{
    installMessageBoxes();
    ScanInput::guardAllWindows();
    test::onceOpen("messageBox", [&](QWidget &box) {
        EXPECT_TRUE(test::eventually([&] { return box.isActiveWindow(); }));
        test::scan(box, "YNYNYN-0815\r", 5);
        test::scan(box, "N 1\r", 5);
        test::press(box, Qt::Key_Escape);
        EXPECT_TRUE(box.isVisible());
        static_cast<QMessageBox &>(box).button(QMessageBox::Yes)->click();
    });
    using platform::Button;
    EXPECT_EQ(platform::ask({.text = "Store it?", .buttons = {Button::Yes, Button::No}}), Button::Yes);
    EXPECT_EQ(codes, QStringList());
}

TEST_F(Scans, ChooseNothingInAMenu)
{
    ScanInput::guardAllWindows();
    QMenu menu;
    QStringList chosen;
    for (const char *command : {"S&uspend", "&Clear channel"})
        menu.addAction(command, [&, command] { chosen << command; });
    for (const char *typed : {"SUSPEND.CMD\r", "c"}) {
        menu.popup({});
        test::scan(menu, typed);
        test::processEventsFor(std::chrono::milliseconds(400));
    }
    EXPECT_EQ(chosen, QStringList("&Clear channel"));
}

// Its first letter would else choose one as soon as the work is over, before the others are seen.
TEST_F(Scans, ChooseNothingInAMenuThatWaitedForWork)
{
    using namespace std::chrono_literals;
    ScanInput::guardAllWindows();
    struct Work : QObject {
        bool eventFilter(QObject *, QEvent *event) override
        {
            if (event->type() != QEvent::KeyRelease || std::exchange(isDone, true))
                return false;
            QEventLoop loop;
            QTimer::singleShot(400ms, &loop, &QEventLoop::quit);
            platform::waitForWork(loop);
            QThread::msleep(50);
            QApplication::processEvents();
            return false;
        }
        bool isDone = false;
    } work;
    int chosen = 0;
    QMenu menu;
    menu.addAction("&Suspend", [&] { ++chosen; });
    menu.installEventFilter(&work);
    menu.popup({});
    test::scan(menu, "SUSPEND.CMD\r");
    test::processEventsFor(400ms);
    EXPECT_TRUE(work.isDone);
    EXPECT_EQ(chosen, 0);
}

// Enter would else choose the first command.
TEST_F(Scans, LetALetterInAMenuGoBeforeTheNextKey)
{
    ScanInput::guardAllWindows();
    QStringList done;
    Dialog dialog("Suspend", "Suspend");
    dialog.setEnterButton(dialog.addButton("SuspendBtn", "Suspend", [&] { done << "suspended"; }));
    QMenu menu;
    menu.addAction("&Start", [&] { done << "started"; });
    menu.addAction("S&uspend", [&] { dialog.show(); });
    for (const int gapMs : {150, 50}) {
        menu.popup({});
        menu.setActiveAction(menu.actions().front());
        test::scan(menu, "u\r", gapMs);
        EXPECT_TRUE(test::eventually([&] { return !done.isEmpty(); }));
        EXPECT_EQ(std::exchange(done, {}), QStringList("suspended"));
        dialog.hide();
        test::processEventsFor(std::chrono::milliseconds(150)); // or the next letter would follow this one
    }
    menu.popup({});
    QTest::keyClick(&menu, 'u');
    QTest::keyPress(&menu, Qt::Key_Alt); // for a letter of the dialog
    EXPECT_TRUE(dialog.isVisible());
}

// The window manager makes it active a moment later, and then the window behind it. If it has closed by then,
// or a key comes before, no letter opens a menu.
TEST_F(Scans, LetTheKeyBehindALetterInAMenuWaitForItsDialog)
{
    ScanInput::guardAllWindows();
    const auto activateLater = [](QWidget &next) {
        QTimer::singleShot(std::chrono::milliseconds(100), &next, &QWidget::activateWindow);
    };
    std::optional<bool> wasActive;
    Dialog dialog("Suspend", "Suspend");
    dialog.setEnterButton(dialog.addButton("SuspendBtn", "Suspend", [&] {
        wasActive = dialog.isActiveWindow();
        dialog.hide();
        activateLater(window);
    }));
    QMenu menu;
    menu.addAction("S&uspend", [&] {
        dialog.show();
        window.activateWindow();
        activateLater(dialog);
    });
    menu.popup({});
    test::scan(menu, "u\r", 150);
    EXPECT_EQ(wasActive, true);
    EXPECT_TRUE(window.isActiveWindow());
}

// As where a command looks which drives answer before it offers their files.
TEST_F(Scans, LetTheKeysOfAMenuWaitForWorkAsAllOthersDo)
{
    using namespace std::chrono_literals;
    ScanInput::guardAllWindows();
    const auto work = [](std::chrono::milliseconds time) {
        QEventLoop loop;
        QTimer::singleShot(time, &loop, &QEventLoop::quit);
        platform::waitForWork(loop);
    };
    int chosen = 0;
    Dialog files("Files", "Files");
    files.setEnterButton(files.addButton("OpenBtn", "Open", [&] { ++chosen; }));
    QMenu menu;
    menu.addAction("&Open", [&] {
        work(50ms);
        files.show();
    });
    menu.popup({});
    QTest::keyClick(&menu, 'o');
    work(500ms);
    EXPECT_FALSE(files.isVisible()) << "in the middle of it";
    EXPECT_TRUE(test::eventually([&] { return files.isVisible(); }));
    files.hide();

    menu.popup({});
    test::scan(menu, "o\r", 150);
    EXPECT_TRUE(test::eventually([&] { return files.isVisible() && chosen; }));
    EXPECT_EQ(chosen, 1);
    EXPECT_EQ(pressed, 0);
}

TEST_F(Scans, LetTheKeyBehindALetterInAMenuAnswerTheQuestionInFrontOfNewWindows)
{
    ScanInput::guardAllWindows();
    QStringList answered;
    std::vector<std::unique_ptr<Dialog>> opened;
    QMenu menu;
    menu.addAction("&Open", [&] {
        for (const char *name : {"one", "two", "three", "four", "question"}) {
            Dialog &dialog = *opened.emplace_back(std::make_unique<Dialog>(name, name));
            dialog.setEnterButton(dialog.addButton("OKBtn", "OK", [&, name] { answered << name; }));
        }
        opened.back()->setWindowModality(Qt::ApplicationModal);
        for (const auto &dialog : opened)
            dialog->show();
    });
    menu.popup({});
    test::scan(menu, "o\r", 150);
    EXPECT_TRUE(test::eventually([&] { return !answered.isEmpty(); }));
    EXPECT_EQ(answered, QStringList("question"));
}

TEST_F(Scans, LeaveTheKeyBehindALetterInAMenuToNoBoxThatTakesNone)
{
    installMessageBoxes();
    ScanInput::guardAllWindows();
    QMenu menu;
    platform::Notices notices;
    menu.addAction("&Resume", [&] { notices.tell([] { return QString("Channel 4 was not resumed."); }); });
    menu.popup({});
    test::scan(menu, "r\r", 150);
    EXPECT_TRUE(test::eventually([] { return test::openWindow("messageBox"); }));
    test::processEventsFor(std::chrono::milliseconds(150));
    EXPECT_TRUE(test::openWindow("messageBox"));
}

// Where a program takes codes in windows of its own.
TEST_F(Scans, AreLostInMessageBoxesOnlyWhileAPersonAnswersAtOnce)
{
    installMessageBoxes();
    QObject owner;
    QString lost;
    ScanInput::guardMessageBoxes(&owner, [&](const QString &text) { lost = text; });
    using platform::Button;
    const auto ask = [&](const std::function<void(QWidget &)> &answer) {
        test::onceOpen("messageBox", [&](QWidget &box) {
            EXPECT_TRUE(test::eventually([&] { return box.isActiveWindow(); }));
            answer(box);
        });
        return platform::ask({.text = "Store it?", .buttons = {Button::Yes, Button::No}});
    };
    const auto scanThenPress = [](Qt::Key key) {
        return [key](QWidget &box) {
            test::scan(box, "N 1\r");
            test::scan(box, "YNYN Y-0815"); // this scanner sends no Enter
            EXPECT_TRUE(box.isVisible());
            test::processEventsFor(std::chrono::milliseconds(350));
            test::press(box, key);
        };
    };
    EXPECT_EQ(ask(scanThenPress(Qt::Key_Return)), Button::Yes);
    EXPECT_EQ(lost, "YNYN Y-0815");
    EXPECT_EQ(ask(scanThenPress(Qt::Key_Space)), Button::Yes);
    EXPECT_EQ(ask(scanThenPress(Qt::Key_Escape)), Button::No);

    Dialog other("Other", "Other");
    int answered = 0;
    other.addButton("OKBtn", "OK", [&] { ++answered; })->setFocus();
    other.show();
    EXPECT_TRUE(test::eventually([&] { return other.isActiveWindow(); }));
    test::scan(other, "CELL 1 A");
    EXPECT_EQ(answered, 2) << "its blanks";
}

} // namespace
