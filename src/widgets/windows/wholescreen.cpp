/*
 * Keeps a window over the whole desktop and in front of others. The functions compare before they
 * change most things, so that repeated calls disturb little.
 */
#include "widgets/windows/wholescreen.h"

#include <QApplication>
#include <QScreen>
#include <QWidget>
#include <QWindow>

namespace widgets {
namespace {

QWidgetList urgentWindowsBeside(const QWidget &window)
{
    QWidgetList others = QApplication::topLevelWidgets();
    others.removeIf([&](const QWidget *other) {
        return other == &window || !other->isVisible()
               || !(other->isModal() || other->windowFlags().testFlag(Qt::WindowStaysOnTopHint));
    });
    return others;
}

} // namespace

void coverDesktop(QWidget &window)
{
    window.setWindowFlags(Qt::Window | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
    returnToCorner(window);
}

void returnToCorner(QWidget &window)
{
    if (window.windowState() != Qt::WindowNoState)
        window.setWindowState(Qt::WindowNoState);
    const QRect desktop = window.screen()->availableGeometry();
    // `resize` counts without the frame, `move` with it: a desktop of 1920 x 1080 and a title bar
    // of 30 give 1920 x 1050.
    const QSize frame = window.frameSize() - window.size();
    window.resize((desktop.size() - frame).expandedTo(window.minimumSizeHint()));
    if (window.pos() != desktop.topLeft())
        window.move(desktop.topLeft());
}

// The window needs its native handle already, which showing it makes.
void holdInFront(QWidget &window, bool wanted)
{
    // The widget's own flags would hide it with every change.
    QWindow &frame = *window.windowHandle();
    const QWidgetList urgent = urgentWindowsBeside(window);
    const bool inFront = wanted && urgent.isEmpty();
    const bool changes = frame.flags().testFlag(Qt::WindowStaysOnTopHint) != inFront;
    if (changes)
        frame.setFlag(Qt::WindowStaysOnTopHint, inFront);
    // Raising the window would cover its own open menu or list.
    if (inFront && !QApplication::activePopupWidget()) {
        window.raise();
    } else if (changes) {
        // Only the call that gives up the front raises them; later ones leave their order alone.
        for (QWidget *other : urgent)
            other->raise();
    }
}

} // namespace widgets
