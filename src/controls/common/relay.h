#pragma once

#include <QObject>

#include <functional>

class QKeyEvent;
class QWidget;

namespace controls {

// Turns the input of a widget into a control's events, before the widget sees it. Lives as long as the
// widget.
class InputRelay : public QObject
{
public:
    struct Events {
        std::function<void()> click;
        std::function<void()> doubleClick;
        // May put another character, of which the low byte counts, in the place of the typed one; 0 drops it.
        std::function<void(short &key)> keyPress;
    };

    InputRelay(QWidget *watched, Events events);

    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    bool replacesKey(QObject &watched, const QKeyEvent &event) const;

    Events m_events;
    bool m_pressed = false;
};

} // namespace controls
