#include "widgets/fields/stepbox.h"

#include "platform/messages.h"
#include "platform/oneof.h"
#include "platform/texts/regions.h"
#include "widgets/fields/commands.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenuBar>
#include <QPointer>
#include <QScopedValueRollback>

namespace widgets {
namespace {

const QWidget *widgetOf(const QObject *object)
{
    while (object && !object->isWidgetType())
        object = object->parent();
    return static_cast<const QWidget *>(object);
}

// Also in a window that was opened from the other one.
bool belongsTo(const QWidget *widget, const QWidget *window)
{
    while (widget && widget != window)
        widget = widget->parentWidget();
    return widget;
}

} // namespace

StepBox::StepBox(const QString &name, int first, int last, int value)
{
    setObjectName(name);
    setKeyboardTracking(false);
    setRange(first, last);
    setValue(value);
    lineEdit()->installEventFilter(this);
    connect(lineEdit(), &QLineEdit::textEdited, this, [this] {
        if (!m_before)
            m_before = this->value();
        qApp->installEventFilter(this);
    });
    const auto markWhatIsSet = [this] { // by the program, or by a scan, whose digits are taken out again
        if (hasFocus() && !lineEdit()->isModified())
            selectAll();
    };
    connect(this, &QSpinBox::valueChanged, this, markWhatIsSet);
    connect(lineEdit(), &QLineEdit::textChanged, this, markWhatIsSet);
}

void StepBox::setLast(int last)
{
    setMaximum(last + m_beyond);
}

void StepBox::letStepsGoBeyond()
{
    m_beyond = 1;
    setRange(minimum() - 1, maximum() + 1);
}

void StepBox::stepBy(int steps)
{
    if (!take())
        return;
    const QScopedValueRollback stepping(m_isStepping, true);
    QSpinBox::stepBy(steps);
}

// Any number may be typed: if a 40 beyond the last channel were no number, only its 4 would be taken.
QValidator::State StepBox::validate(QString &input, int &position) const
{
    input = platform::withLatinDigits(input.trimmed());
    position = std::min(position, int(input.size()));
    const bool isNumber = std::ranges::all_of(input, [](QChar each) { return each >= u'0' && each <= u'9'; });
    return isNumber ? QValidator::Acceptable : QValidator::Invalid;
}

QString StepBox::textFromValue(int value) const
{
    return QString::number(value);
}

int StepBox::valueFromText(const QString &text) const
{
    return m_waits ? value() : numberIn(text).value_or(m_before.value_or(value()));
}

std::optional<int> StepBox::numberIn(const QString &text) const
{
    bool isNumber = false;
    const int number = text.toInt(&isNumber);
    const bool exists = isNumber && number >= minimum() + m_beyond && number <= maximum() - m_beyond;
    return exists ? std::optional(number) : std::nullopt;
}

bool StepBox::isTyped() const
{
    return lineEdit()->text() != textFromValue(value());
}

void StepBox::forget()
{
    m_before.reset();
    setValue(value());
    if (hasFocus()) // or the next number would be typed behind this one
        selectAll();
}

// False if the command has to be given again: the number isn't there, the window stays with the old one, or
// somebody had to answer a question first.
bool StepBox::take()
{
    if (!isEnabled()) // as in a window that is about to close
        return true;
    m_before.reset();
    if (!isTyped())
        return true;
    const QString typed = lineEdit()->text();
    const std::optional<int> number = numberIn(typed);
    const QPointer stillThere(this);
    m_wasBlocked = false;
    setValue(number.value_or(value()));
    if (!stillThere || (value() == number && !m_wasBlocked))
        return stillThere;
    setFocus();
    selectAll();
    if (!number) {
        const QString missing = typed.isEmpty() ? "" : QString("There is no %1. ").arg(typed);
        platform::notify({.text = missing
                                  + QString("Enter a number from %1 to %2. It stays at %3.")
                                        .arg(minimum() + m_beyond)
                                        .arg(maximum() - m_beyond)
                                        .arg(value()),
                          .severity = platform::Severity::Warning});
    }
    return false;
}

bool StepBox::event(QEvent *event)
{
    m_wasBlocked |= event->type() == QEvent::WindowBlocked;
    return QSpinBox::event(event);
}

void StepBox::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        forget();
    if (!platform::isOneOf(event->key(), Qt::Key_Return, Qt::Key_Enter))
        return QSpinBox::keyPressEvent(event);
    event->setAccepted(isTyped()); // or else it is for the window
    if (take())
        selectAll();
}

bool StepBox::focusNextPrevChild(bool next)
{
    return !take() || QSpinBox::focusNextPrevChild(next);
}

// A menu gives the keyboard back behind its command, and what was marked before isn't any more.
void StepBox::focusInEvent(QFocusEvent *event)
{
    QSpinBox::focusInEvent(event);
    if (event->reason() == Qt::MenuBarFocusReason && !isTyped())
        selectAll();
}

// Qt takes what is typed with some events, and shows the old number if it can't.
void StepBox::keepTyped(const std::function<void()> &handleEvent)
{
    const QString typed = lineEdit()->text();
    const bool isMarked = lineEdit()->hasSelectedText();
    {
        const QScopedValueRollback waiting(m_waits, true);
        handleEvent();
    }
    if (lineEdit()->text() != typed) {
        const QSignalBlocker unnoticed(lineEdit());
        lineEdit()->setText(typed);
        if (isMarked)
            selectAll();
    }
}

void StepBox::focusOutEvent(QFocusEvent *event)
{
    keepTyped([&] { QSpinBox::focusOutEvent(event); });
    // Behind a click what is pressed decides: see eventFilter().
    const bool mayGoOn = platform::isOneOf(event->reason(), Qt::PopupFocusReason, Qt::MenuBarFocusReason,
                                           Qt::ActiveWindowFocusReason, Qt::MouseFocusReason);
    if (!mayGoOn || !isTyped())
        take();
}

void StepBox::showEvent(QShowEvent *event)
{
    keepTyped([&] { QSpinBox::showEvent(event); });
}

void StepBox::hideEvent(QHideEvent *event)
{
    if (window()->isHidden())
        forget();
    else if (!event->spontaneous())
        take();
    keepTyped([&] { QSpinBox::hideEvent(event); }); // the window may only be minimised
}

bool StepBox::eventFilter(QObject *receiver, QEvent *event)
{
    if (receiver == lineEdit()) {
        // If this click has left a field whose value was refused, the message had its release.
        const bool isOver = event->type() == QEvent::MouseButtonPress && std::exchange(m_wasBlocked, false);
        if (isOver || (event->type() == QEvent::MouseButtonRelease && !lineEdit()->hasSelectedText()))
            selectAll();
        return isOver;
    }
    if (m_waits || !isEnabled() || !isCommand(*receiver, *event))
        return false;
    if (isTyped() && actsAnyway(receiver)) {
        if (numberIn(lineEdit()->text()))
            selectAll(); // it is for the next command, or the next number takes its place
        else
            forget();
        return false;
    }
    const QPointer stillThere(this);
    const bool acts = take();
    if (acts && stillThere) {
        qApp->removeEventFilter(this);
        if (hasFocus()) // as behind a shortcut
            selectAll();
    }
    event->setAccepted(acts);
    return !acts;
}

// Entries of menus are asked for one by one: a menu may hold what stops something.
bool StepBox::isCommand(const QObject &receiver, const QEvent &event) const
{
    const QEvent::Type type = event.type();
    const bool isClick = platform::isOneOf(type, QEvent::MouseButtonPress, QEvent::MouseButtonDblClick)
                         && static_cast<const QMouseEvent &>(event).button() == Qt::LeftButton;
    if (!isClick && !platform::isOneOf(type, QEvent::KeyPress, QEvent::Shortcut, aboutToAct()))
        return false;
    const QWidget *widget = widgetOf(&receiver);
    const QWidget *modal = QApplication::activeModalWidget();
    if (!belongsTo(widget, window()) || isAncestorOf(widget) || widget == this
        || (modal && modal != window()))
        return false;
    const bool isMenu = qobject_cast<const QMenuBar *>(widget) || widget->window()->windowType() == Qt::Popup;
    const bool isHandedOn = type == QEvent::KeyPress && widget->isAncestorOf(this); // by this box
    return type == aboutToAct() || (!isMenu && !isHandedOn);
}

} // namespace widgets
