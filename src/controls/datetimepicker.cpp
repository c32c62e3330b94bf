/*
 * Shows one day number, m_value, in a date and time field, and takes changes from the program,
 * from the field, or from a text typed after F2. Program and typed values go through the setters,
 * which check the limits; edits in the field come in through takeEditedValue, as the field's own
 * range holds them within the limits. showValue carries the state back to the field with its
 * signals blocked, so OnChange comes from the operator's actions and not from a setter.
 */
#include "controls/datetimepicker.h"

#include "controls/common/relay.h"
#include "platform/time/datetime.h"
#include "platform/time/localdates.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/datetyping.h"

#include <QApplication>
#include <QCalendarWidget>
#include <QDateTimeEdit>
#include <QHBoxLayout>
#include <QKeyEvent>

namespace controls {
namespace {

const QDate firstDay(1752, 9, 14);
const QDate lastDay(9999, 12, 31);

bool isCalendarDate(double value)
{
    return platform::dateOf(value) >= firstDay;
}

double timeOfDay(double value)
{
    return std::abs(value - std::trunc(value));
}

// Before 1900 the days count down and the time of day still counts up.
double combined(double date, double time)
{
    // The whole part is the day and the size of the fraction is the time, so the fraction takes
    // the day's sign: day -2 at noon is -2.5, day 2 at noon 2.5. Day 0 counts as positive, which
    // is why the test is against -1.
    return std::trunc(date) + (date <= -1 ? -timeOfDay(time) : timeOfDay(time));
}

QString aboveMaximum(double max)
{
    return "Date exceeds maximum of " + platform::dateText(platform::dateOf(max));
}

QString belowMinimum(double min)
{
    return "Date is less than minimum of " + platform::dateText(platform::dateOf(min));
}

std::optional<double> parsed(const QString &text)
{
    const QLocale locale;
    // toDateTime must match the whole text, so the date is tried alone, then with the locale's
    // short time, then with seconds.
    for (const QString &time :
         {QString(), " " + locale.timeFormat(QLocale::ShortFormat), QString(" H:mm:ss")}) {
        if (const QDateTime moment = locale.toDateTime(text, platform::shortDateFormat() + time);
            moment.isValid())
            return platform::encodeDateTime(moment.date(), moment.time());
    }
    const QTime time = locale.toTime(text, QLocale::ShortFormat);
    return time.isValid() ? std::optional(platform::encodeDateTime(platform::dateOf(0), time)) : std::nullopt;
}

} // namespace

DateTimePickerX::DateTimePickerX(const QString &name, QWidget *parent)
    : QWidget(parent),
      CommonMembers(*this, name, clWindow),
      m_checkBox(widgets::checkBox(name + "Check", {}, true)),
      m_field(new QDateTimeEdit),
      m_text(widgets::textField(name + "Text")),
      m_value(platform::now())
{
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_checkBox);
    layout->addWidget(m_field, 1);
    layout->addWidget(m_text, 1);
    m_checkBox->hide();
    m_text->hide();
    setFocusProxy(m_field);
    m_field->setObjectName(name + "Field");
    m_field->setTimeSpec(Qt::UTC); // day numbers know no summer time
    // calendarWidget() returns null while the pop-up is off, so it is switched on before the
    // filter goes on the calendar's window.
    m_field->setCalendarPopup(true);
    m_field->calendarWidget()->window()->installEventFilter(this);
    widgets::takeWrittenDates(m_field);
    m_field->installEventFilter(this);
    showValue();

    connect(m_field, &QDateTimeEdit::dateTimeChanged, this, &DateTimePickerX::takeEditedValue);
    connect(m_text, &QLineEdit::editingFinished, this, &DateTimePickerX::takeTypedText);
    connect(m_checkBox, &QCheckBox::clicked, this, [this] {
        showValue();
        Q_EMIT OnChange();
    });
    new InputRelay(m_field, {.keyPress = [this](short &key) { Q_EMIT OnKeyPress(key); }});
    new InputRelay(m_field->findChild<QLineEdit *>({}, Qt::FindDirectChildrenOnly),
                   {.click = [this] { Q_EMIT OnClick(); }, .doubleClick = [this] { Q_EMIT OnDblClick(); }});
}

Result<void> DateTimePickerX::SetDateTime(double value)
{
    const double day = std::trunc(value);
    // Whole days are compared, so with a maximum of 45000 the value 45000.75 is still taken. A
    // refusal leaves m_value as it was.
    if (!isCalendarDate(value) || (m_max != 0 && day > m_max) || (m_min != 0 && day < std::trunc(m_min)))
        return refuse("Failed to set calendar date or time");
    m_value = value;
    showValue();
    return {};
}

Result<void> DateTimePickerX::takeNoDate()
{
    if (!ShowCheckbox())
        return refuse("You must be in ShowCheckbox mode to set to this date");
    SetChecked(false);
    return {};
}

Result<void> DateTimePickerX::SetDate(double value)
{
    const double result = combined(value, m_value);
    if (const Result<void> taken = result == 0 ? takeNoDate() : Result<void>(); !taken)
        return taken;
    // SetDateTime would refuse these days too, but its message names no limit.
    if (m_max != 0 && std::trunc(result) > m_max)
        return refuse(aboveMaximum(m_max));
    if (m_min != 0 && std::trunc(result) < std::trunc(m_min))
        return refuse(belowMinimum(m_min));
    return SetDateTime(result);
}

Result<void> DateTimePickerX::SetTime(double value)
{
    if (timeOfDay(value) == timeOfDay(m_value))
        return {};
    const double result = combined(m_value, value);
    return result == 0 ? takeNoDate() : SetDateTime(result);
}

Result<void> DateTimePickerX::SetMinDate(double date)
{
    return m_max != 0 && date > m_max ? refuse(aboveMaximum(m_max)) : setLimits(date, m_max);
}

Result<void> DateTimePickerX::SetMaxDate(double date)
{
    return m_min != 0 && date < m_min ? refuse(belowMinimum(m_min)) : setLimits(m_min, date);
}

Result<void> DateTimePickerX::setLimits(double min, double max)
{
    if (!isCalendarDate(min) || !isCalendarDate(max))
        return refuse("Failed to set calendar min/max range");
    m_min = min;
    m_max = max;
    // The day moves to the limit and the time of day is kept: with a maximum of 45000, 45010.25
    // becomes 45000.25.
    if (max != 0 && std::trunc(m_value) > max)
        m_value = combined(max, m_value);
    if (min != 0 && std::trunc(m_value) < min)
        m_value = combined(min, m_value);
    showValue();
    return {};
}

bool DateTimePickerX::ShowCheckbox() const
{
    // isHidden() tells what was asked of the box itself, so the answer holds even while the picker
    // is not on screen.
    return !m_checkBox->isHidden();
}

void DateTimePickerX::SetShowCheckbox(bool show)
{
    m_checkBox->setVisible(show);
    showValue();
}

bool DateTimePickerX::Checked() const
{
    return m_checkBox->isChecked();
}

void DateTimePickerX::SetChecked(bool checked)
{
    m_checkBox->setChecked(checked);
    showValue();
}

void DateTimePickerX::SetFormat(const QString &format)
{
    m_format = format;
    showValue();
}

void DateTimePickerX::SetDateFormat(TxDTDateFormat format)
{
    m_dateFormat = format;
    showValue();
}

void DateTimePickerX::SetDateMode(TxDTDateMode mode)
{
    m_dateMode = mode;
    showValue();
}

void DateTimePickerX::SetKind(TxDateTimeKind kind)
{
    m_kind = kind;
    showValue();
}

QString DateTimePickerX::displayFormat() const
{
    if (!m_format.isEmpty())
        return m_format;
    if (m_kind == dtkTime)
        return "HH:mm:ss";
    return m_dateFormat == dfLong ? QLocale().dateFormat(QLocale::LongFormat) : platform::shortDateFormat();
}

void DateTimePickerX::showValue()
{
    // Changing the format or range can alter the field's date, and the signal would make
    // takeEditedValue overwrite m_value.
    const QSignalBlocker silent(m_field);
    m_field->setDisplayFormat(displayFormat());
    m_field->setCalendarPopup(m_kind == dtkDate && m_dateMode == dmComboBox);
    // The range goes first, since the field would clamp a new value to the old range.
    m_field->setDateRange(m_min != 0 ? platform::dateOf(m_min) : firstDay,
                          m_max != 0 ? platform::dateOf(m_max) : lastDay);
    m_field->setDateTime({platform::dateOf(m_value), platform::timeOf(m_value), Qt::UTC});
    m_field->setEnabled(Checked() || !ShowCheckbox());
}

void DateTimePickerX::takeEditedValue()
{
    const double edited = platform::encodeDateTime(m_field->date(), m_field->time());
    // Just the part that Kind names is taken from the field; the other stays as m_value has it.
    m_value = m_kind == dtkDate ? combined(edited, m_value) : combined(m_value, edited);
    Q_EMIT OnChange();
}

void DateTimePickerX::setTyping(bool typing)
{
    QWidget *const shown = typing ? static_cast<QWidget *>(m_text) : m_field;
    // Losing the focus makes m_text emit editingFinished, which would run takeTypedText a second
    // time.
    const QSignalBlocker silent(m_text);
    m_text->setText(m_field->text());
    m_text->selectAll();
    // The new widget is shown and focused before the old one hides, or Qt would pass the focus to
    // the next widget in line. When the operator has already left m_text, the focus is not pulled
    // back.
    shown->show();
    if (m_text->hasFocus() || typing)
        shown->setFocus();
    m_text->setVisible(typing);
    m_field->setVisible(!typing);
}

void DateTimePickerX::takeTypedText()
{
    // Read first, because setTyping writes the field's text into m_text.
    const QString text = m_text->text();
    setTyping(false);
    std::optional<double> value = parsed(text.trimmed());
    if (!value)
        return QApplication::beep();
    bool allowed = true;
    // A handler may change the value or disallow it; a disallowed one unticks the box if that is
    // shown, and otherwise changes nothing.
    Q_EMIT OnUserInput(text, *value, allowed);
    if (!allowed ? ShowCheckbox() && takeNoDate()
                 : bool(m_kind == dtkDate ? SetDate(*value) : SetTime(*value)))
        Q_EMIT OnChange();
}

bool DateTimePickerX::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == m_field) {
        if (ParseInput && event->type() == QEvent::KeyPress
            && static_cast<QKeyEvent *>(event)->key() == Qt::Key_F2)
            setTyping(true);
    } else if (event->type() == QEvent::Show) {
        m_droppedDown = true;
        // The pop-up's right edge is put at the picker's: an edge at 500 and a width of 200 give x
        // = 300.
        if (auto *calendar = static_cast<QWidget *>(watched); CalAlignment == dtaRight)
            calendar->move(mapToGlobal(rect().topRight()).x() - calendar->width(), calendar->y());
        Q_EMIT OnDropDown();
    } else if (event->type() == QEvent::Hide && std::exchange(m_droppedDown, false)) {
        Q_EMIT OnCloseUp();
    }
    return false;
}

} // namespace controls
