#include "widgets/fields/quickclicks.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMouseEvent>

#include <optional>

namespace widgets {
namespace {

class QuickClickFilter : public QObject
{
public:
    QuickClickFilter(QAbstractButton &button, std::function<bool()> wouldStart)
        : QObject(&button), m_wouldStart(std::move(wouldStart))
    {}

    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() != QEvent::MouseButtonPress && event->type() != QEvent::MouseButtonDblClick)
            return QObject::eventFilter(watched, event);
        // By the window system's clock: the first click may have kept the program busy for a while.
        const quint64 stamp = static_cast<QMouseEvent *>(event)->timestamp();
        const std::optional<quint64> last = std::exchange(m_lastPress, stamp);
        return last && stamp - *last < quint64(QApplication::doubleClickInterval()) && m_wouldStart();
    }

private:
    const std::function<bool()> m_wouldStart;
    std::optional<quint64> m_lastPress;
};

} // namespace

void ignoreQuickStarts(QAbstractButton &button, std::function<bool()> wouldStart)
{
    button.installEventFilter(new QuickClickFilter(button, std::move(wouldStart)));
}

} // namespace widgets
