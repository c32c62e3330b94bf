#include "widgets/input/quickkeys.h"

#include "widgets/input/quickstarts.h"

#include <QAbstractButton>
#include <QApplication>
#include <QKeyEvent>
#include <QWindow>

namespace widgets {
namespace {

constexpr char guardName[] = "quickKeys";

// Times are by the window system's clock: the first half may have kept the program busy for a while.
class QuickKeyGuard final : public QObject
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
            if (m_key.window == &window)
                m_key.window = nullptr;
            return false;
        case QEvent::ShortcutOverride: // the window gets no press of a letter that has a button
            noteLetter(window, static_cast<const QKeyEvent &>(*event));
            return false;
        case QEvent::KeyPress:
            m_letter = {};
            return noteWhetherSecondKey(window, static_cast<const QKeyEvent &>(*event));
        case QEvent::KeyRelease:
            m_released = stampOf(static_cast<const QKeyEvent &>(*event));
            return false;
        default:
            return false;
        }
    }

private:
    struct Key {
        const QWindow *window = nullptr;
        int key = 0;
        quint64 stamp = 0;
        bool isHeld = false;
        bool isLetter = false; // with a button of its own
    };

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

    // The toolkit presses the button for 100 ms first, and an Enter behind the letter would come before it.
    bool takeLetter(QObject *receiver, const QShortcutEvent &letter)
    {
        auto *button = qobject_cast<QAbstractButton *>(receiver);
        if (!button || letter.isAmbiguous())
            return false;
        const Key pressed = std::exchange(m_letter, {});
        if (isSecond(pressed) || noteWhetherQuickStart(*button, pressed.stamp, pressed.isHeld))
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
    // there any more, but may belong to a scanned code: whoever takes those has seen it before. A field's
    // list of proposals hands its keys on.
    static bool isInClosedWindow(const QObject &receiver)
    {
        const auto *widget = qobject_cast<const QWidget *>(&receiver);
        if (widget && widget->focusProxy())
            widget = widget->focusProxy();
        const QWindow *window = widget ? widget->window()->windowHandle() : nullptr;
        return window && !window->isVisible();
    }

    bool noteWhetherSecondKey(const QWindow &window, const QKeyEvent &key)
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

    Key m_key, m_letter;
    std::pair<int, quint64> m_released;
};

} // namespace

void guardQuickKeys()
{
    auto *guard = new QuickKeyGuard(qApp);
    guard->setObjectName(guardName);
    qApp->installEventFilter(guard);
}

void awaitQuickEnter()
{
    if (auto *guard = qApp->findChild<QObject *>(guardName))
        static_cast<QuickKeyGuard *>(guard)->takeQuickKey();
}

bool isEnter(const QKeyEvent &key)
{
    return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
}

bool isEnterOrBlank(const QKeyEvent &key)
{
    return isEnter(key) || key.key() == Qt::Key_Space;
}

} // namespace widgets
