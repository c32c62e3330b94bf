#include "widgets/input/quickclicks.h"

#include "widgets/input/quickkeys.h"
#include "widgets/input/slippedclicks.h"
#include "widgets/input/wholeentries.h"

#include <QApplication>
#include <QCursor>
#include <QElapsedTimer>
#include <QMouseEvent>
#include <QWindow>

namespace widgets {
namespace {

// Times are by the window system's clock: the first half may have kept the program busy for a while.
class QuickClickGuard final : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (!receiver->isWindowType())
            return false;
        const auto &window = static_cast<const QWindow &>(*receiver);
        switch (event->type()) {
        case QEvent::Show:
            if (m_click.window == &window)
                m_click.window = nullptr;
            return false;
        case QEvent::Close:
            noteClosing(window);
            return false;
        case QEvent::KeyPress: // belongs to what somebody does now
            m_click = {};
            m_sinceClosing.invalidate();
            return false;
        case QEvent::MouseButtonPress:
            return m_isDropping = noteWhetherSecondClick(window, static_cast<const QMouseEvent &>(*event));
        case QEvent::MouseMove: // a list would select what lies under the pointer
            return m_isDropping &= static_cast<const QMouseEvent &>(*event).buttons() != Qt::NoButton;
        case QEvent::MouseButtonDblClick:
            return m_isDropping;
        case QEvent::MouseButtonRelease:
            noteRelease(static_cast<const QMouseEvent &>(*event));
            return std::exchange(m_isDropping, false);
        default:
            return false;
        }
    }

private:
    struct Click {
        const QWindow *window = nullptr; // none once it has been shown again
        Qt::MouseButton button = Qt::NoButton;
        quint64 stamp = 0;
        QPoint place;
    };

    // The X belongs to the window manager, which tells of no click on it.
    void noteClosing(const QWindow &window)
    {
        const QPoint pointer = QCursor::pos();
        if (!window.frameGeometry().contains(pointer) || window.geometry().contains(pointer))
            return;
        m_closingPlace = pointer;
        m_sinceClosing.start();
    }

    // Windows close on this one, however long the click took. If it has slipped, the release comes once more,
    // with the place of the press; but the pointer stays here.
    void noteRelease(const QMouseEvent &release)
    {
        m_click.stamp = release.timestamp();
        if (release.spontaneous())
            m_click.place = release.globalPosition().toPoint();
    }

    static bool isOnPopup(QPoint place)
    {
        const QWindow *window = QGuiApplication::topLevelAt(place);
        return window && window->type() == Qt::Popup;
    }

    bool noteWhetherSecondClick(const QWindow &window, const QMouseEvent &press)
    {
        const QPoint place = press.globalPosition().toPoint();
        const Click first = std::exchange(m_click, {&window, press.button(), press.timestamp(), place});
        const int interval = QApplication::doubleClickInterval();
        const bool followsX =
            m_sinceClosing.isValid() && !m_sinceClosing.hasExpired(interval) && isSlip(m_closingPlace, place);
        m_sinceClosing.invalidate();
        if (window.type() == Qt::Popup) { // an open list or menu
            if (!isOnPopup(place))
                m_click = {}; // it only closes the list: the next click is the first on what lies there
            return false;
        }
        return followsX
               || (first.window != &window && first.button == press.button() && isSlip(first.place, place)
                   && press.timestamp() - first.stamp < quint64(interval));
    }

    Click m_click;
    bool m_isDropping = false; // until the button of the mouse is released
    QElapsedTimer m_sinceClosing;
    QPoint m_closingPlace;
};

} // namespace

void guardQuickClicks()
{
    // The last one sees an event first, and the others only what it lets through.
    forgiveSlippedClicks();
    qApp->installEventFilter(new QuickClickGuard(qApp));
    guardQuickKeys();
    guardWholeEntries();
}

} // namespace widgets
