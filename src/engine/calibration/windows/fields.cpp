/*
 * Builds the small controls that calibration windows share and reads the operator's choice back
 * from them. Field lets QLineEdit process each event and then calls at most one of its callbacks.
 * The direction and range helpers come in pairs, one building a control and one decoding it, so
 * both halves must change together.
 */
#include "engine/calibration/windows/fields.h"

#include "platform/messages.h"
#include "platform/oneof.h"
#include "widgets/fields/controls.h"

#include <QKeyEvent>

namespace engine::calibration {

using metrology::Direction;

Field::Field(const QString &name, int characters, const QString &text)
    : QLineEdit(text), m_characters(characters)
{
    setObjectName(name);
}

QSize Field::sizeHint() const
{
    // One character more than asked for: a width of 7 gets room for 8 zeros. The minimum size is
    // the same, so a layout does not squeeze the text.
    return {fontMetrics().horizontalAdvance(QString(m_characters + 1, u'0')), QLineEdit::sizeHint().height()};
}

bool Field::event(QEvent *event)
{
    // The base class goes first, so a callback finds the text and cursor already updated.
    const bool wasHandled = QLineEdit::event(event);
    const std::function<void()> *handler = nullptr;
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut) {
        // Other reasons leave the handler null. That includes a plain setFocus() in code, which
        // reports Qt::OtherFocusReason and so does not call entered.
        if (platform::isOneOf(static_cast<QFocusEvent *>(event)->reason(), Qt::MouseFocusReason,
                              Qt::TabFocusReason, Qt::BacktabFocusReason))
            handler = event->type() == QEvent::FocusIn ? &entered : &left;
    } else if (event->type() == QEvent::MouseButtonRelease
               && static_cast<QMouseEvent *>(event)->button() == Qt::LeftButton) {
        handler = &clicked;
    } else if (event->type() == QEvent::KeyPress && isReadOnly()
               && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Space) {
        handler = &clicked;
    }
    // Callbacks are optional, and calling an empty std::function would throw.
    if (handler && *handler && isEnabled())
        (*handler)();
    return wasHandled;
}

Field *display(const QString &name, int characters, const QString &text)
{
    auto *field = new Field(name, characters, text);
    field->setReadOnly(true);
    // Neither a click nor the Tab key moves the focus here, yet clicked still fires on a left
    // mouse release.
    field->setFocusPolicy(Qt::NoFocus);
    widgets::setColors(*field, field->palette().color(QPalette::WindowText),
                       field->palette().color(QPalette::Window));
    return field;
}

Field *addressField(const QString &name, const QString &address)
{
    auto *field = new Field(name, int(address.size()));
    field->setInputMask("000.000.000.000");
    field->setText(address);
    return field;
}

widgets::RadioGroup *directionGroup(const QString &name, const QString &title)
{
    return new widgets::RadioGroup(name, title, {"Charge", "Discharge"}, 0, Qt::Horizontal);
}

Direction directionOf(const widgets::RadioGroup &group)
{
    // Relies on the captions in directionGroup standing in the order of the enum's values.
    return Direction(group.current());
}

widgets::Cell directedCell(const QString &text, Direction direction)
{
    constexpr QColor lime(0, 255, 0), lightCyan(128, 255, 255);
    return {text, Qt::black, direction == Direction::Charge ? lime : lightCyan};
}

QComboBox *rangeList(const std::vector<int> &ranges)
{
    QComboBox *list = widgets::choice("RangeCB", {});
    // The range number travels as item data because it need not match the position: with ranges 1
    // and 3, index 1 yields 3.
    for (const int range : ranges)
        list->addItem(QString("Range %1").arg(range), range);
    return list;
}

int rangeOf(const QComboBox &list)
{
    // An empty list has no current data and gives 0.
    return list.currentData().toInt();
}

} // namespace engine::calibration
