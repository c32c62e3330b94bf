#include "widgets/windows/messageboxes.h"

#include "platform/question.h"
#include "widgets/fields/scans/scaninput.h"
#include "widgets/input/wholeentries.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/firstsize.h"

#include <QApplication>
#include <QInputDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPointer>
#include <QRegularExpression>
#include <QScreen>
#include <QStyle>
#include <QWindow>

namespace widgets {
namespace {

using platform::Answer;
using platform::Button;
using platform::Message;
using platform::Severity;
using Answered = std::function<void(Answer)>;

QMessageBox::StandardButton standardButton(Button button)
{
    switch (button) {
    case Button::Ok:
        break;
    case Button::Cancel:
        return QMessageBox::Cancel;
    case Button::Yes:
        return QMessageBox::Yes;
    case Button::No:
        return QMessageBox::No;
    case Button::Abort:
        return QMessageBox::Abort;
    case Button::Retry:
        return QMessageBox::Retry;
    case Button::Ignore:
        return QMessageBox::Ignore;
    case Button::YesToAll:
        return QMessageBox::YesToAll;
    case Button::NoToAll:
        return QMessageBox::NoToAll;
    }
    return QMessageBox::Ok;
}

QMessageBox::Icon iconOf(Severity severity)
{
    switch (severity) {
    case Severity::None:
        break;
    case Severity::Information:
        return QMessageBox::Information;
    case Severity::Question:
        return QMessageBox::Question;
    case Severity::Warning:
        return QMessageBox::Warning;
    case Severity::Error:
        return QMessageBox::Critical;
    }
    return QMessageBox::NoIcon;
}

// The system's texts break their lines in every way; a label knows only LF.
QString labelText(QString text)
{
    static const QRegularExpression lineBreak("\r\n|\n\r|\r");
    return text.replace(lineBreak, "\n");
}

QDialog *messageBox(const Message &message, const Answered &answered)
{
    auto *box = new QMessageBox;
    box->setObjectName("messageBox");
    box->setIcon(iconOf(message.severity));
    box->setTextFormat(Qt::PlainText);
    box->setText(labelText(message.text));
    for (const Button button : message.buttons)
        box->addButton(standardButton(button));
    box->setDefaultButton(standardButton(enterButton(message)));
    box->setEscapeButton(standardButton(escapeButton(message)));

    QObject::connect(box, &QDialog::finished, [box, message, answered] {
        const auto clicked =
            std::ranges::find(message.buttons, box->standardButton(box->clickedButton()), standardButton);
        answered({clicked == message.buttons.end() ? escapeButton(message) : *clicked, {}});
    });
    return box;
}

QDialog *inputBox(const Message &message, const Answered &answered)
{
    auto *box = new QInputDialog;
    box->setObjectName("inputBox");
    box->setLabelText(labelText(message.text));
    box->setTextValue(*message.input);
    box->setTextEchoMode(message.masked ? QLineEdit::Password : QLineEdit::Normal);
    if (auto *label = box->findChild<QLabel *>())
        label->setTextFormat(Qt::PlainText);
    takeWholeEntries(*box->findChild<QLineEdit *>());

    QObject::connect(box, &QDialog::finished, [box, answered](int result) {
        answered({result == QDialog::Accepted ? Button::Ok : Button::Cancel, box->textValue()});
    });
    return box;
}

void makeRoomForTitle(const QDialog &box)
{
    const int wanted = widthForTitle(box);
    const bool asksForText = qobject_cast<const QInputDialog *>(&box);
    auto *text = box.findChild<QLabel *>(asksForText ? QString() : "qt_msgbox_label");
    if (text && text->sizeHint().width() < wanted)
        text->setMinimumWidth(wanted);
}

// Such a window would hide the box that blocks it.
bool anyWindowStaysOnTop()
{
    return std::ranges::any_of(QApplication::topLevelWidgets(), [](const QWidget *window) {
        return window->isVisible() && window->windowFlags().testFlag(Qt::WindowStaysOnTopHint);
    });
}

QDialog *boxFor(const Message &message, const Answered &answered)
{
    QDialog *box = message.input ? inputBox(message, answered) : messageBox(message, answered);
    box->setWindowTitle(message.title.isEmpty() ? QApplication::applicationDisplayName() : message.title);
    makeRoomForTitle(*box);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->setAttribute(Qt::WA_QuitOnClose, false);
    return box;
}

// Where it hides least, and comes up under no click.
void moveToCorner(QDialog &box)
{
    const QWidget *active = QApplication::activeWindow();
    const QRect desktop = (active ? active : &box)->screen()->availableGeometry();
    const int frame = box.style()->pixelMetric(QStyle::PM_TitleBarHeight);
    QRect place({}, (box.isVisible() ? box.size() : box.sizeHint()) + QSize(frame, 2 * frame));
    place.moveBottomRight(desktop.bottomRight());
    box.move(place.topLeft());
}

// GNOME shows nothing else above an alarm that fills the screen.
void liftAboveAlarm(QDialog &box)
{
    for (const QWidget *window : QApplication::topLevelWidgets()) {
        if (window->isVisible() && window->isFullScreen()) {
            box.winId(); // which makes its handle
            box.windowHandle()->setTransientParent(window->windowHandle());
        }
    }
}

std::function<void()> showBeside(const Message &message, const Answered &answered, platform::Focus focus)
{
    QDialog *box = boxFor(message, answered);
    box->setModal(false); // which a message box is by itself
    box->setWindowFlag(Qt::WindowStaysOnTopHint);
    if (focus == platform::Focus::Refuses) {
        makeAlarmWindow(*box); // or it would lie on the buttons of a modal window, and take no click there
        box->setAttribute(Qt::WA_ShowWithoutActivating);
        box->setWindowFlag(Qt::WindowDoesNotAcceptFocus);
        // To another kind openbox gives the keyboard of a window that closes, and no key arrives anywhere.
        box->setWindowFlag(Qt::Tool);
        moveToCorner(*box);
    } else {
        liftAboveAlarm(*box);
    }
    box->show();
    if (focus == platform::Focus::Refuses)
        moveToCorner(*box); // its lines are broken now
    return [box = QPointer(box)] { delete box; };
}

// The operator works in another program: the tester is minimised behind the formation shell, which takes the
// scanned stops.
bool isWorkElsewhere()
{
    return !QApplication::activeWindow()
           && std::ranges::any_of(QApplication::topLevelWidgets(), &QWidget::isMinimized);
}

// A box has no parent: a window that closes meanwhile would take it along unanswered. One that is waited for
// locks the windows: they could be closed in the middle of the command that asks.
void showBox(const Message &message, const Answered &answered)
{
    if (!message.isWaitedFor && isWorkElsewhere()) {
        showBeside(message, answered, platform::Focus::Refuses);
        return;
    }
    QDialog *box = boxFor(message, answered);
    box->setWindowFlag(Qt::WindowStaysOnTopHint, anyWindowStaysOnTop());
    box->setWindowModality(Qt::ApplicationModal);
    box->show();
}

} // namespace

void installMessageBoxes()
{
    platform::setMessageHook(showBox);
    platform::setQuestionHook(showBeside);
    ScanInput::guardMessageBoxes();
}

} // namespace widgets
