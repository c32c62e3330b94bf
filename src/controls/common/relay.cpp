/*
 * Filters the events of one widget and hands clicks, double clicks and typed characters to the
 * callbacks in m_events. Mouse events are watched and still reach the widget, while a key press is
 * swallowed when its callback changes the character. The relay is a child of the widget, which
 * deletes it.
 */
#include "controls/common/relay.h"

#include <QKeyEvent>
#include <QWidget>

namespace controls {

InputRelay::InputRelay(QWidget *watched, Events events) : QObject(watched), m_events(std::move(events))
{
    watched->installEventFilter(this);
}

bool InputRelay::eventFilter(QObject *watched, QEvent *event)
{
    const auto &widget = *static_cast<QWidget *>(watched);
    const auto isLeftInside = [&] {
        const auto &mouse = *static_cast<QMouseEvent *>(event);
        return widget.isEnabled() && mouse.button() == Qt::LeftButton && widget.rect().contains(mouse.pos());
    };
    switch (event->type()) {
    case QEvent::KeyPress:
        return replacesKey(*watched, *static_cast<QKeyEvent *>(event));
    case QEvent::MouseButtonPress:
        m_pressed = isLeftInside();
        break;
    case QEvent::MouseButtonRelease:
        if (std::exchange(m_pressed, false) && isLeftInside() && m_events.click)
            m_events.click();
        break;
    // Qt sends this in place of the second press, so m_pressed stays false and the release after
    // it makes no second click.
    case QEvent::MouseButtonDblClick:
        if (isLeftInside() && m_events.doubleClick)
            m_events.doubleClick();
        break;
    default:
        break;
    }
    return false;
}

bool InputRelay::replacesKey(QObject &watched, const QKeyEvent &event) const
{
    // Delete and Tab come with a text, but type nothing.
    if (!m_events.keyPress || event.text().size() != 1 || event.key() == Qt::Key_Delete
        || event.key() == Qt::Key_Tab)
        return false;
    if (event.modifiers() & (Qt::ControlModifier | Qt::AltModifier) && event.text().front().isPrint())
        return false; // a shortcut
    const auto typed = short(event.text().front().unicode());
    short key = typed;
    m_events.keyPress(key);
    if (key == typed)
        return false;
    if (const QChar character = QLatin1Char(char(key)); !character.isNull()) {
        // Handed straight to the widget's event(), past the event filters, so the replacement is
        // not offered to keyPress again.
        QKeyEvent replaced(QEvent::KeyPress, character.toUpper().unicode(), Qt::NoModifier, character);
        watched.event(&replaced);
    }
    return true;
}

} // namespace controls
