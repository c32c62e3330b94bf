/*
 * Drops presses of a button that come too soon after another, by an event filter that the button
 * owns. Each press is compared with the noted times of earlier ones, then noted itself. Mouse and
 * keys are timed apart, so a click right behind a key counts.
 */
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
    // Without `wouldStart` only second halves are ignored.
    QuickStartFilter(QAbstractButton &button, std::function<bool()> wouldStart)
        : QObject(&button), m_wouldStart(std::move(wouldStart))
    {
        // noteWhetherQuickStart() finds the filter by this name and casts it unchecked, so no
        // other child of the button may bear it.
        setObjectName(filterName);
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        // By the window system's clock: the first press may have kept the program busy for a while.
        const auto stamp = [event] { return static_cast<const QInputEvent *>(event)->timestamp(); };
        switch (event->type()) {
        case QEvent::KeyPress:
            return isEnterOrBlank(static_cast<const QKeyEvent &>(*event))
                   && noteWhetherIgnored(stamp(), static_cast<const QKeyEvent *>(event)->isAutoRepeat()
                                                      || stamp() == m_keyUp);
        case QEvent::KeyRelease: // under X11 a held key may only be known by this: it comes again at once
            m_keyUp = stamp();
            return false;
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
            // Kept for the release, which notes the time: the interval runs from there to the next
            // press.
            return m_ignoresClick = ignores(m_clicks, stamp());
        case QEvent::MouseButtonRelease: // the click acts on this one
            note(m_clicks, stamp(), m_ignoresClick);
            return false;
        default:
            return false;
        }
    }

    bool noteWhetherIgnored(quint64 stamp, bool isHeld)
    {
        // Must come before note(), or the press would be compared with itself and found quick.
        const bool isIgnored = ignores(m_keys, stamp, isHeld);
        note(m_keys, stamp, isIgnored);
        return isIgnored;
    }

private:
    struct Presses {
        std::optional<quint64> last, lastTaken;
    };

    bool ignores(const Presses &presses, quint64 stamp, bool isHeld = false) const
    {
        const auto isQuickBehind = [&](std::optional<quint64> before) {
            return before && (isHeld || stamp - *before < quint64(QApplication::doubleClickInterval()));
        };
        // With m_wouldStart, ignored presses count too, so a quick row stays ignored while it
        // returns true. Without, only taken ones do: of keys pressed at 0, 200 and 450 ms, with an
        // interval of 400, the second is ignored and the third taken.
        return m_wouldStart ? isQuickBehind(presses.last) && m_wouldStart()
                            : isQuickBehind(presses.lastTaken);
    }

    static void note(Presses &presses, quint64 stamp, bool isIgnored)
    {
        presses.last = stamp;
        if (!isIgnored)
            presses.lastTaken = stamp;
    }

    // Asked only about quick presses; has to stay callable as long as the button lives.
    const std::function<bool()> m_wouldStart;
    Presses m_clicks, m_keys;
    bool m_ignoresClick = false;
    std::optional<quint64> m_keyUp;
};

} // namespace

void ignoreQuickStarts(QAbstractButton &button, std::function<bool()> wouldStart)
{
    button.installEventFilter(new QuickStartFilter(button, std::move(wouldStart)));
}

void ignoreSecondHalves(QAbstractButton &button)
{
    button.installEventFilter(new QuickStartFilter(button, {}));
}

bool noteWhetherQuickStart(QAbstractButton &button, quint64 stamp, bool isHeld)
{
    auto *filter = button.findChild<QObject *>(filterName, Qt::FindDirectChildrenOnly);
    // Without a filter nothing is ignored.
    return filter && static_cast<QuickStartFilter *>(filter)->noteWhetherIgnored(stamp, isHeld);
}

} // namespace widgets
