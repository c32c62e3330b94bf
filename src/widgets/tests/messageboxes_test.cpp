#include "widgets/windows/messageboxes.h"

#include "platform/notices.h"
#include "platform/question.h"
#include "platform/uithread.h"
#include "testing/support.h"
#include "testing/windows/windows.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/scans/scaninput.h"
#include "widgets/fields/stepbox.h"
#include "widgets/input/quickkeys.h"
#include "widgets/windows/dialog.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QInputDialog>
#include <QMenu>
#include <QMessageBox>
#include <QPointer>
#include <QPushButton>
#include <QTest>

using namespace platform;

namespace {

struct MessageBoxes : testing::Test {
    MessageBoxes() { widgets::installMessageBoxes(); }
    ~MessageBoxes() override
    {
        setMessageHook({});
        setQuestionHook({});
    }
};

template<typename Box>
void onceShown(std::function<void(Box &)> act)
{
    postToUi([act] { act(dynamic_cast<Box &>(*QApplication::activeModalWidget())); });
}

TEST_F(MessageBoxes, GiveTheClickedButtonOrThatOfEscape)
{
    Message question{.text = "Stop <b>all</b> tests of this laboratory?\n\rSure?",
                     .buttons = {Button::Yes, Button::No}};
    onceShown<QMessageBox>([](QMessageBox &box) {
        EXPECT_EQ(box.text(), "Stop <b>all</b> tests of this laboratory?\nSure?");
        test::lookAt(box);
        EXPECT_EQ(box.textFormat(), Qt::PlainText);
        box.button(QMessageBox::Yes)->click();
    });
    EXPECT_EQ(ask(question), Button::Yes);

    for (const Button escape : {Button::No, Button::Yes}) {
        onceShown<QMessageBox>(&QMessageBox::close);
        EXPECT_EQ(ask(question), escape);
        question.escape = Button::Yes;
    }
}

TEST_F(MessageBoxes, GiveTheTextUnlessCancelled)
{
    onceShown<QInputDialog>([](QInputDialog &box) {
        box.setTextValue(box.textValue() + "7");
        box.accept();
    });
    EXPECT_EQ(askText("Start", "Name:", "cell"), "cell7");

    onceShown<QInputDialog>(&QInputDialog::reject);
    EXPECT_EQ(askText("Start", "Name:", "cell"), std::nullopt);
}

TEST_F(MessageBoxes, AreNotAnsweredBySomebodyWhoTypesOn)
{
    onceShown<QMessageBox>([](QMessageBox &box) {
        QTest::keyClicks(box.focusWidget(), "my next file");
        ASSERT_TRUE(box.isVisible());
        box.button(QMessageBox::No)->click();
    });
    EXPECT_EQ(ask({.text = "Save without compression?", .buttons = {Button::Yes, Button::No}}), Button::No);
}

// The second box comes up under the pointer, between the two clicks.
TEST_F(MessageBoxes, TakeADoubleClickForOneAnswer)
{
    QPoint place;
    const auto click = [&place](QDialog &box) {
        QTest::mousePress(box.windowHandle(), Qt::LeftButton, {}, box.mapFromGlobal(place));
        QTest::lastMouseTimestamp += 120;
        QTest::mouseRelease(box.windowHandle(), Qt::LeftButton, {}, box.mapFromGlobal(place));
    };
    onceShown<QInputDialog>([&](QInputDialog &box) {
        const QPushButton &ok = *box.findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok);
        place = ok.mapToGlobal(ok.rect().center());
        click(box);
        QTest::lastMouseTimestamp += 330 - QTest::mouseDoubleClickInterval; // slowly, as with gloves
        place.rx() += 9;
    });
    EXPECT_EQ(askText("Mass", "Channel 4", "1"), "1");
    onceShown<QInputDialog>([&](QInputDialog &box) {
        click(box);
        ASSERT_TRUE(box.isVisible());
        box.setTextValue("25");
        click(box);
    });
    EXPECT_EQ(askText("Mass", "Channel 5", "1"), "25");
}

TEST_F(MessageBoxes, TakeADoubleEnterForOneAnswer)
{
    const int interval = QApplication::doubleClickInterval();
    QApplication::setDoubleClickInterval(60'000);
    const auto enter = [](QDialog &box) { QTest::keyClick(box.windowHandle(), Qt::Key_Return); };
    onceShown<QMessageBox>(enter);
    tell("Channel Output has been set.");
    onceShown<QInputDialog>([&](QInputDialog &box) {
        enter(box);
        for (const auto type : {QEvent::KeyRelease, QEvent::KeyPress}) { // at once: it is held down
            constexpr quint64 muchLater = 1'000'000'000'000;
            QKeyEvent held(type, Qt::Key_Return, {});
            held.setTimestamp(muchLater);
            QApplication::sendEvent(box.windowHandle(), &held);
        }
        ASSERT_TRUE(box.isVisible());
        QTest::keyClick(box.windowHandle(), Qt::Key_7);
        enter(box);
    });
    EXPECT_EQ(askText("Channel 8", "Enter Meter Reading", "3.75"), "7");
    test::processEventsFor(std::chrono::milliseconds(150)); // a line feed of a scanner comes faster
    widgets::awaitQuickEnter();
    onceShown<QMessageBox>([&](QMessageBox &box) {
        const QPointer shown(&box);
        enter(box);
        if (shown && shown->isVisible()) {
            ADD_FAILURE() << "whoever wants to stop something may have to press it twice";
            shown->close();
        }
    });
    tell("Suspend tray 1?");
    QApplication::setDoubleClickInterval(interval);
}

// When a key is pressed, by the window system's clock.
struct Stamper : QObject {
    Stamper() { qApp->installEventFilter(this); }
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride)
            static_cast<QKeyEvent *>(event)->setTimestamp(now);
        return false;
    }
    quint64 now = 1'000'000;
};

// Over a remote desktop keys come at once, and while the box opens some are lost: here the 2 of "27".
TEST_F(MessageBoxes, TakeNoRestOfAnEntryWhoseFirstKeysMayBeLost)
{
    Stamper stamper;
    const auto answer = [&stamper](quint64 openingMs, std::string_view keys, quint64 gapMs) {
        stamper.now += openingMs;
        onceShown<QInputDialog>([&](QInputDialog &box) {
            const QPointer open(&box);
            for (const char key : keys) {
                if (key == ' ') // somebody looks at it
                    stamper.now += 600;
                else if (open && open->isVisible())
                    QTest::keyClick(open->windowHandle(), key);
                stamper.now += gapMs;
            }
            if (open)
                open->reject();
        });
        return askText("Mass", "Channel 5", "1").value_or("none");
    };
    for (const quint64 atOnce : {0, 8, 20}) {
        EXPECT_EQ(answer(600, "5\r", atOnce), "5");
        EXPECT_EQ(answer(0, "7\r \r", atOnce), "1") << atOnce;
        EXPECT_EQ(answer(150, "7\r 27\r", atOnce), "27") << "of more keys that were lost, each " << atOnce;
    }
    EXPECT_EQ(answer(80, "38\r", 80), "38") << "by hand";
}

TEST_F(MessageBoxes, TakeAPasswordFromTheKeyRightBehindTheLetterOfTheirMenu)
{
    widgets::ScanInput::guardAllWindows();
    Stamper stamper;
    QString entered;
    QMenu menu;
    menu.addAction("&System", [&] {
        onceShown<QInputDialog>([](QInputDialog &box) {
            QObject::connect(&box, &QInputDialog::textValueChanged, &box, &QDialog::accept);
            QTimer::singleShot(std::chrono::seconds(5), &box, &QDialog::reject);
        });
        entered = askSecret("System", "Password").value_or("none");
    });
    menu.popup({});
    QTest::keyClick(menu.windowHandle(), 's');
    stamper.now += 150;
    QTest::keyClick(menu.windowHandle(), '7');
    EXPECT_EQ(entered, "7");
}

// Nor does it press anything behind them.
TEST_F(MessageBoxes, GiveTheButtonOfALetterNotThatOfAnEnterRightBehindIt)
{
    const int interval = QApplication::doubleClickInterval();
    QApplication::setDoubleClickInterval(60'000);
    widgets::Dialog behind("Confirm", "Confirm");
    behind.addOkCancel();
    behind.show();
    onceShown<QMessageBox>([&](QMessageBox &box) {
        ASSERT_TRUE(QTest::qWaitForWindowActive(&box));
        const auto enterThatHasWaited = [&box] { QTest::keyClick(box.windowHandle(), Qt::Key_Return); };
        QObject::connect(&box, &QDialog::finished, &box, enterThatHasWaited, Qt::SingleShotConnection);
        QTest::keyClick(box.windowHandle(), Qt::Key_Y, Qt::AltModifier);
        QTest::keyClick(behind.windowHandle(), Qt::Key_Return);
    });
    EXPECT_EQ(ask({.text = "Suspend?", .buttons = {Button::Yes, Button::No}, .enter = Button::No}),
              Button::Yes);
    EXPECT_TRUE(behind.isVisible());
    QApplication::setDoubleClickInterval(interval);
}

TEST_F(MessageBoxes, TakeALetterPressedTwiceForOneAnswer)
{
    const int interval = QApplication::doubleClickInterval();
    QApplication::setDoubleClickInterval(60'000);
    int answers = 0;
    const std::unique_ptr<QWidget> behind(widgets::button("YesBtn", "&Yes", [&] { ++answers; }));
    behind->show();
    const auto press = [](QWidget &window) {
        window.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
        QTest::keyClick(window.windowHandle(), Qt::Key_Y, Qt::AltModifier);
    };
    onceShown<QMessageBox>(press);
    EXPECT_EQ(ask({.text = "Start?", .buttons = {Button::Yes, Button::No}}), Button::Yes);
    press(*behind);
    EXPECT_EQ(answers, 0);
    QApplication::setDoubleClickInterval(interval);
}

TEST_F(MessageBoxes, StayBehindALetterThatAFieldHasHeldBackAndAQuickEnter)
{
    const int interval = QApplication::doubleClickInterval();
    QApplication::setDoubleClickInterval(60'000);
    widgets::Dialog dialog("Channels", "Channels");
    dialog.add(new widgets::StepBox("Channel", 1, 9, 1))->setFocus();
    dialog.addButton("ResetBtn", "&Reset", [] { ADD_FAILURE(); });
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    QTest::keyClick(dialog.windowHandle(), Qt::Key_0);
    test::processEventsFor(std::chrono::milliseconds(150)); // a line feed of a scanner comes faster
    QTest::keyClick(dialog.windowHandle(), Qt::Key_R, Qt::AltModifier);
    const QPointer box = test::openWindow("messageBox");
    ASSERT_TRUE(box);
    QTest::keyClick(box->windowHandle(), Qt::Key_Return);
    EXPECT_TRUE(box && box->isVisible());
    if (box)
        box->close();
    QApplication::setDoubleClickInterval(interval);
}

TEST_F(MessageBoxes, LeaveTheProgramUsableBesideAQuestionThatCanBeWithdrawn)
{
    std::vector<Button> answers;
    Question question;
    const auto askIt = [&] {
        question.ask({.text = "Connect to Shunt"},
                     [&](const Answer &answer) { answers.push_back(answer.button); });
        EXPECT_FALSE(QApplication::activeModalWidget());
        return test::openWindow("messageBox");
    };
    ASSERT_TRUE(askIt());
    question.withdraw();
    EXPECT_FALSE(test::openWindow("messageBox"));
    EXPECT_THAT(answers, testing::IsEmpty());

    dynamic_cast<QMessageBox &>(*askIt()).button(QMessageBox::Ok)->click();
    EXPECT_THAT(answers, testing::ElementsAre(Button::Ok));
}

TEST_F(MessageBoxes, TellBesideWorkInOneThatTakesNoKey)
{
    const auto text = [] {
        const auto *box = dynamic_cast<QMessageBox *>(test::openWindow("messageBox"));
        return box ? box->text() : QString();
    };
    const QString four = "Channel 4 was not resumed.", five = "Channel 5 was not resumed.";
    bool isResumed = false;
    {
        Notices engine, frontEnd;
        for (int times = 0; times < 2; ++times)
            engine.tell([&] { return isResumed ? QString() : four; });
        frontEnd.tell([&] { return five; });
        EXPECT_EQ(text(), four + "\n\n" + five);
        EXPECT_TRUE(test::openWindow("messageBox")->windowFlags().testFlag(Qt::WindowDoesNotAcceptFocus));
        isResumed = true;
        EXPECT_TRUE(test::eventually([&] { return text() == five; }));
    }
    EXPECT_FALSE(test::openWindow("messageBox"));
}

TEST_F(MessageBoxes, TellBesideWorkInOneThatIsClosedAlsoBesideAModalDialog)
{
    QDialog start;
    start.setModal(true);
    start.show();
    Notices notices;
    notices.tell([] { return QString("Channel 4 was not resumed."); });
    test::processEventsFor(std::chrono::milliseconds(20));
    auto &box = dynamic_cast<QMessageBox &>(*test::openWindow("messageBox"));
    QTest::mouseClick(box.windowHandle(), Qt::LeftButton, {},
                      box.button(QMessageBox::Ok)->mapTo(&box, QPoint(5, 5)));
    EXPECT_FALSE(test::openWindow("messageBox"));
    EXPECT_TRUE(start.isVisible());
}

TEST_F(MessageBoxes, TellWithoutTakingTheKeysOfAnotherProgram)
{
    QWidget mainWindow;
    mainWindow.showMinimized();
    ASSERT_TRUE(test::eventually([&] { return mainWindow.isMinimized() && !QApplication::activeWindow(); }));
    bool isClosed = false;
    platform::notify({.text = "Channel 4 has no library."}, [&] { isClosed = true; });
    ASSERT_TRUE(test::eventually([] { return test::openWindow("messageBox"); }));
    EXPECT_TRUE(test::openWindow("messageBox")->windowFlags().testFlag(Qt::WindowDoesNotAcceptFocus));
    test::openWindow("messageBox")->close();
    EXPECT_TRUE(test::eventually([&] { return isClosed; }));

    // Who has begun a command must not close its window meanwhile.
    onceShown<QMessageBox>([](QMessageBox &box) {
        EXPECT_TRUE(box.isModal());
        box.close();
    });
    tell("Channel 4 is suspended.");
}

TEST_F(MessageBoxes, LockNothingWhileMinimised)
{
    QWidget mainWindow;
    mainWindow.show();
    onceShown<QMessageBox>([&](QMessageBox &box) {
        QDialog login(&box);
        login.setModal(true);
        for (QDialog *lock : {static_cast<QDialog *>(&box), &login}) {
            lock->show();
            lock->showMinimized();
            EXPECT_TRUE(test::eventually([&] { return !lock->isMinimized(); }));
        }
        login.close();
        box.close();
    });
    tell("Channel 4 is suspended.");
}

TEST_F(MessageBoxes, NotifyReturnsWhileItsBoxIsOpen)
{
    int closed = 0;
    notify({.text = "Disk full"}, [&] { ++closed; });
    ASSERT_TRUE(QApplication::activeModalWidget());
    EXPECT_EQ(closed, 0);
    QApplication::activeModalWidget()->close();
    EXPECT_EQ(closed, 1);
}

} // namespace
