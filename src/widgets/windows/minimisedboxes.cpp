#include "widgets/windows/minimisedboxes.h"

#include "platform/oneof.h"

#include <QApplication>
#include <QEvent>
#include <QTimer>
#include <QWidget>
#include <QWindow>

namespace widgets {
namespace {

using namespace std::chrono_literals;

bool isOnScreen(const QWidget *window)
{
    return window->isVisible() && !window->isMinimized();
}

// The window manager minimises a window together with its parents, and brings it back with them. A message
// box has none, but may be the parent of a login.
bool belongsToBox(const QWidget &modal)
{
    const QWindow *top = modal.windowHandle();
    while (top->transientParent())
        top = top->transientParent();
    return top->modality() != Qt::NonModal;
}

class MinimisedBoxes final : public QObject
{
public:
    explicit MinimisedBoxes(QObject *parent) : QObject(parent)
    {
        m_settling.setSingleShot(true);
        m_settling.setInterval(200ms); // where all windows are minimised, they follow one another
        m_settling.callOnTimeout(this, &MinimisedBoxes::bringBack);
    }

    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (platform::isOneOf(event->type(), QEvent::WindowStateChange, QEvent::Show, QEvent::Hide)
            && receiver->isWidgetType() && static_cast<const QWidget *>(receiver)->isWindow())
            m_settling.start();
        return false;
    }

private:
    void bringBack()
    {
        QWidget *box = QApplication::activeModalWidget();
        if (box && box->isMinimized() && belongsToBox(*box)
            && std::ranges::any_of(QApplication::topLevelWidgets(), isOnScreen))
            box->setWindowState(box->windowState() & ~Qt::WindowMinimized);
    }

    QTimer m_settling;
};

} // namespace

void bringBackMinimisedBoxes()
{
    qApp->installEventFilter(new MinimisedBoxes(qApp));
}

} // namespace widgets
