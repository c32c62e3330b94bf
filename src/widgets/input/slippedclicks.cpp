#include "widgets/input/slippedclicks.h"

#include <QAbstractSlider>
#include <QApplication>
#include <QColorDialog>
#include <QLineEdit>
#include <QMdiSubWindow>
#include <QMouseEvent>
#include <QWindow>

namespace widgets {
namespace {

// Sliders, texts that can only be read, the titles of windows in a window, and where colors are mixed. A
// click that slips off a button of the last two presses nothing, and no neighbour either.
bool isDraggedUnderArrow(const QWidget &pressed)
{
    return qobject_cast<const QAbstractSlider *>(&pressed) || qobject_cast<const QLineEdit *>(&pressed)
           || qobject_cast<const QMdiSubWindow *>(&pressed)
           || qobject_cast<const QColorDialog *>(pressed.window());
}

bool countsEveryPixel(const QWidget &pressed)
{
    switch (pressed.cursor().shape()) {
    case Qt::ArrowCursor:
    case Qt::PointingHandCursor:
    case Qt::WaitCursor:
    case Qt::BusyCursor:
        return isDraggedUnderArrow(pressed);
    default:
        return true;
    }
}

class SlipGuard final : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick: // all that a widget gets of a second press soon behind the first
            notePress(*receiver, static_cast<const QMouseEvent &>(*event));
            return false;
        case QEvent::MouseMove:
            return noteWhetherStill(*receiver, static_cast<const QMouseEvent &>(*event));
        case QEvent::MouseButtonRelease:
            return noteWhetherStill(*receiver, static_cast<const QMouseEvent &>(*event))
                   && release(*receiver, static_cast<const QMouseEvent &>(*event));
        default:
            return false;
        }
    }

private:
    // The window gets it first, and then the widget in it that is pressed.
    void notePress(const QObject &receiver, const QMouseEvent &press)
    {
        if (receiver.isWidgetType()) {
            m_isStill = m_isStill && !countsEveryPixel(static_cast<const QWidget &>(receiver));
        } else if (press.buttons() == press.button()) {
            m_isStill = true;
            m_place = press.globalPosition();
        }
    }

    bool noteWhetherStill(const QObject &receiver, const QMouseEvent &event)
    {
        if (!receiver.isWindowType())
            return false;
        const bool isPressed = event.buttons() || event.type() == QEvent::MouseButtonRelease;
        m_isStill = m_isStill && isPressed && isSlip(m_place.toPoint(), event.globalPosition().toPoint());
        return m_isStill;
    }

    bool release(QObject &window, const QMouseEvent &slipped)
    {
        m_isStill = false;
        const QPointF place = static_cast<const QWindow &>(window).mapFromGlobal(m_place);
        QMouseEvent steady(slipped.type(), place, place, m_place, slipped.button(), slipped.buttons(),
                           slipped.modifiers(), slipped.source(), slipped.pointingDevice());
        steady.setTimestamp(slipped.timestamp());
        QCoreApplication::sendEvent(&window, &steady);
        return true;
    }

    QPointF m_place; // of the press, on the screen
    bool m_isStill = false;
};

} // namespace

void forgiveSlippedClicks()
{
    qApp->installEventFilter(new SlipGuard(qApp));
}

bool isSlip(QPoint from, QPoint to)
{
    constexpr int farthest = 12; // pixels
    const QPoint way = to - from;
    return std::max(std::abs(way.x()), std::abs(way.y())) <= farthest;
}

} // namespace widgets
