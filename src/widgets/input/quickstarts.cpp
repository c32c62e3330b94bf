#include "widgets/input/quickstarts.h"

#include "widgets/input/quickkeys.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMouseEvent>

#include <optional>

namespace widgets {
namespace {

constexpr char filterName[] = "quickStarts";

class QuickStartFilter final : public QObject
{
public:
    QuickStartFilter(QAbstractButton &button, std::function<bool()> wouldStart)
        : QObject(&button), m_wouldStart(std::move(wouldStart))
    {
        setObjectName(filterName);
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        // By the window system's clock: the first press may have kept the program busy for a while.
        const auto stamp = [event] { return static_cast<const QInputEvent *>(event)->timestamp(); };
        switch (event->type()) {
        case QEvent::KeyPress:
            return isEnterOrBlank(static_cast<const QKeyEvent &>(*event))
                   && ignoresKey(stamp(), static_cast<const QKeyEvent *>(event)->isAutoRepeat());
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
            return isQuick(m_lastClick, stamp()) && m_wouldStart();
        case QEvent::MouseButtonRelease: // the click acts on this one
            m_lastClick = stamp();
            return false;
        default:
            return false;
        }
    }

    bool ignoresKey(quint64 stamp, bool isHeld)
    {
        return isQuick(m_lastKey, stamp, isHeld) && m_wouldStart();
    }

private:
    static bool isQuick(std::optional<quint64> &last, quint64 stamp, bool isHeld = false)
    {
        const std::optional<quint64> before = std::exchange(last, stamp);
        return before && (isHeld || stamp - *before < quint64(QApplication::doubleClickInterval()));
    }

    const std::function<bool()> m_wouldStart;
    std::optional<quint64> m_lastClick, m_lastKey;
};

} // namespace

void ignoreQuickStarts(QAbstractButton &button, std::function<bool()> wouldStart)
{
    button.installEventFilter(new QuickStartFilter(button, std::move(wouldStart)));
}

bool isQuickStart(QAbstractButton &button, quint64 stamp, bool isHeld)
{
    auto *filter = button.findChild<QObject *>(filterName, Qt::FindDirectChildrenOnly);
    return filter && static_cast<QuickStartFilter *>(filter)->ignoresKey(stamp, isHeld);
}

} // namespace widgets
