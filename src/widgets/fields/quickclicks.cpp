#include "widgets/fields/quickclicks.h"

#include "widgets/fields/slippedclicks.h"

#include <QAbstractButton>
#include <QApplication>
#include <QCursor>
#include <QElapsedTimer>
#include <QMouseEvent>
#include <QStyleHints>
#include <QWindow>

#include <optional>

namespace widgets {
namespace {

constexpr char guardName[] = "quickClicks", startsName[] = "quickStarts";

bool isEnterOrBlank(const QKeyEvent &key)
{
    return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter || key.key() == Qt::Key_Space;
}

bool isNear(QPoint one, QPoint other)
{
    const QPoint way = one - other;
    return std::max(std::abs(way.x()), std::abs(way.y()))
           <= QGuiApplication::styleHints()->mouseDoubleClickDistance();
}

// Times are by the window system's clock: the first half may have kept the program busy for a while.
class QuickClickGuard final : public QObject
{
public:
    using QObject::QObject;

    // A key that is held down still doesn't answer what it has opened.
    void takeQuickKey() { m_key.stamp -= quickKeyMs(); }

    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() == QEvent::Shortcut)
            return takeLetter(receiver, static_cast<const QShortcutEvent &>(*event));
        if (!receiver->isWindowType())
            return event->type() == QEvent::KeyPress && isInClosedWindow(*receiver);
        const auto &window = static_cast<const QWindow &>(*receiver);
        switch (event->type()) {
        case QEvent::Show:
            for (const QWindow **had : {&m_click.window, &m_key.window})
                *had = *had == &window ? nullptr : *had;
            return false;
        case QEvent::Close:
            noteClosing(window);
            return false;
        case QEvent::MouseButtonPress:
            return m_isDropping = isSecondClick(window, static_cast<const QMouseEvent &>(*event));
        case QEvent::MouseMove: // a list would select what lies under the pointer
            return m_isDropping &= static_cast<const QMouseEvent &>(*event).buttons() != Qt::NoButton;
        case QEvent::MouseButtonDblClick:
            return m_isDropping;
        case QEvent::MouseButtonRelease:
            return std::exchange(m_isDropping, false);
        case QEvent::ShortcutOverride: // the window gets no press of a letter that has a button
            noteLetter(window, static_cast<const QKeyEvent &>(*event));
            return false;
        case QEvent::KeyPress:
            m_letter = {};
            return isSecondKey(window, static_cast<const QKeyEvent &>(*event));
        case QEvent::KeyRelease:
            m_released = stampOf(static_cast<const QKeyEvent &>(*event));
            return false;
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
    struct Key {
        const QWindow *window = nullptr;
        int key = 0;
        quint64 stamp = 0;
        bool isHeld = false;
        bool isLetter = false; // with a button of its own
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

    bool isSecondClick(const QWindow &window, const QMouseEvent &press)
    {
        const QPoint place = press.globalPosition().toPoint();
        const Click first = std::exchange(m_click, {&window, press.button(), press.timestamp(), place});
        const int interval = QApplication::doubleClickInterval();
        const bool followsX =
            m_sinceClosing.isValid() && !m_sinceClosing.hasExpired(interval) && isNear(place, m_closingPlace);
        m_sinceClosing.invalidate();
        if (window.type() == Qt::Popup) // an open list or menu
            return false;
        return followsX
               || (first.window != &window && first.button == press.button() && isNear(place, first.place)
                   && press.timestamp() - first.stamp < quint64(interval));
    }

    // Whoever has read a question may answer it soon: people press a key twice faster than that.
    static quint64 quickKeyMs() { return quint64(QApplication::doubleClickInterval()) * 3 / 4; }

    static std::pair<int, quint64> stampOf(const QKeyEvent &key) { return {key.key(), key.timestamp()}; }

    // Under X11 a key that is held down may only be known by this: it is released and pressed at once.
    bool isHeld(const QKeyEvent &key) const { return key.isAutoRepeat() || stampOf(key) == m_released; }

    Key keyOf(const QWindow &window, const QKeyEvent &key) const
    {
        return {&window, key.key(), key.timestamp(), isHeld(key)};
    }

    void noteLetter(const QWindow &window, const QKeyEvent &key)
    {
        if (m_letter.isLetter) // a field has held it back, and may have told why
            m_key = m_letter;
        m_letter = keyOf(window, key);
        m_letter.isLetter = key.modifiers().testFlag(Qt::AltModifier);
    }

    // Enter is the second half also of a letter that has clicked its button.
    bool isSecond(const Key &press) const
    {
        const bool isAlike = press.key == m_key.key || (m_key.isLetter && !press.isLetter);
        return isAlike && press.window != m_key.window
               && (press.isHeld || press.stamp - m_key.stamp < quickKeyMs());
    }

    // See ignoreQuickStarts(): its filter would get no letter, and takes this for one more Enter.
    static bool isQuickStart(QAbstractButton &button, const Key &press)
    {
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, {}, {}, press.isHeld);
        enter.setTimestamp(press.stamp);
        auto *filter = button.findChild<QObject *>(startsName, Qt::FindDirectChildrenOnly);
        return filter && filter->eventFilter(&button, &enter);
    }

    // The toolkit presses the button for 100 ms first, and an Enter behind the letter would come before it.
    bool takeLetter(QObject *receiver, const QShortcutEvent &letter)
    {
        auto *button = qobject_cast<QAbstractButton *>(receiver);
        if (!button || letter.isAmbiguous())
            return false;
        const Key pressed = std::exchange(m_letter, {});
        if (isSecond(pressed) || isQuickStart(*button, pressed))
            return true;
        if (pressed.isHeld) // as slowly as before, or the program might not keep up
            return false;
        m_key = pressed;
        if (button->isCheckable() && button->focusPolicy() & Qt::ClickFocus)
            button->setFocus();
        button->click();
        return true;
    }

    // While the program was busy, a key has waited behind the one that closed the window. It presses nothing
    // there any more, but may belong to a scanned code: whoever takes those has seen it before.
    static bool isInClosedWindow(const QObject &receiver)
    {
        const auto *widget = qobject_cast<const QWidget *>(&receiver);
        const QWindow *window = widget ? widget->window()->windowHandle() : nullptr;
        return window && !window->isVisible();
    }

    bool isSecondKey(const QWindow &window, const QKeyEvent &key)
    {
        if (key.key() == Qt::Key_Alt) // belongs to the next one
            return false;
        const bool isPopup = window.type() == Qt::Popup;
        const QWindow *target = isPopup && window.transientParent() ? window.transientParent() : &window;
        const bool presses =
            isEnterOrBlank(key)
            && (key.key() != Qt::Key_Space || qobject_cast<QAbstractButton *>(QApplication::focusWidget()));
        const Key pressed = keyOf(*target, key);
        if (presses && !isPopup && isSecond(pressed))
            return true;
        m_key = pressed;
        return false;
    }

    Click m_click;
    Key m_key, m_letter;
    std::pair<int, quint64> m_released;
    bool m_isDropping = false; // until the button of the mouse is released
    QElapsedTimer m_sinceClosing;
    QPoint m_closingPlace;
};

class QuickStartFilter final : public QObject
{
public:
    QuickStartFilter(QAbstractButton &button, std::function<bool()> wouldStart)
        : QObject(&button), m_wouldStart(std::move(wouldStart))
    {
        setObjectName(startsName);
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        const bool isKey =
            event->type() == QEvent::KeyPress && isEnterOrBlank(static_cast<const QKeyEvent &>(*event));
        if (!isKey && event->type() != QEvent::MouseButtonPress
            && event->type() != QEvent::MouseButtonDblClick)
            return false;
        // By the window system's clock: the first press may have kept the program busy for a while.
        const quint64 stamp = static_cast<const QInputEvent *>(event)->timestamp();
        const std::optional<quint64> last = std::exchange(isKey ? m_lastKey : m_lastClick, stamp);
        const bool isHeld = isKey && static_cast<const QKeyEvent *>(event)->isAutoRepeat();
        return last && (isHeld || stamp - *last < quint64(QApplication::doubleClickInterval()))
               && m_wouldStart();
    }

private:
    const std::function<bool()> m_wouldStart;
    std::optional<quint64> m_lastClick, m_lastKey;
};

} // namespace

void guardQuickClicks()
{
    forgiveSlippedClicks(); // sees only what this one lets through
    auto *guard = new QuickClickGuard(qApp);
    guard->setObjectName(guardName);
    qApp->installEventFilter(guard);
}

void awaitQuickEnter()
{
    if (auto *guard = qApp->findChild<QObject *>(guardName))
        static_cast<QuickClickGuard *>(guard)->takeQuickKey();
}

void ignoreQuickStarts(QAbstractButton &button, std::function<bool()> wouldStart)
{
    button.installEventFilter(new QuickStartFilter(button, std::move(wouldStart)));
}

} // namespace widgets
