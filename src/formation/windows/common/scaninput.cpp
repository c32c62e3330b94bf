/*
 * Tells the keys of a scanner from typed ones by the time between them, and hands a finished code
 * to the window's handler. The window's keys go through take() into m_keys; Enter or a timer ends
 * the code there, and hand() delivers it through the event queue. For windows without a ScanInput,
 * a filter on the whole application swallows scanned keys instead of collecting a code from them.
 */
#include "formation/windows/common/scaninput.h"

#include "platform/clock.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>

namespace formation {
namespace {

constexpr quint32 slowKeyMs = 65, quietMs = 100;

bool isEnter(const QKeyEvent &key)
{
    return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
}

// Tab, Escape and the like carry a text below the space, and shortcuts a modifier. Shift is
// allowed, since capital letters need it.
bool isText(const QKeyEvent &key)
{
    return !key.text().isEmpty() && key.text().front() >= u' '
           && !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
}

bool takesText(const QObject *control)
{
    return qobject_cast<const QLineEdit *>(control) || qobject_cast<const QAbstractSpinBox *>(control)
           || control->inherits("QPlainTextEdit") || control->inherits("QTextEdit");
}

// A box that opens while somebody scans would be answered by the next codes.
class Guard final : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        // The filter also sees the keys of a QWindow, which is no widget and would break the cast
        // below. Keys that the program sends itself aren't spontaneous, and pass.
        if (event->type() != QEvent::KeyPress || !event->spontaneous() || !receiver->isWidgetType())
            return false;
        const auto *control = static_cast<QWidget *>(receiver);
        const QWidget *window = control->window();
        if (control->focusProxy()) // the list under a field that completes what is typed
            control = control->focusProxy();
        // ScanInput makes itself a child of its window, so a window that has one deals with its
        // scans itself.
        if (window->findChild<ScanInput *>(QString(), Qt::FindDirectChildrenOnly))
            return false;
        const auto &key = *static_cast<QKeyEvent *>(event);
        if (isEnter(key)) {
            const bool isScanned = m_keys.isBurst();
            m_keys.clear();
            return isScanned && !takesText(control); // a password may be typed fast
        }
        if (!isText(key))
            return false;
        m_keys.add(key);
        return m_keys.isBurst() && !takesText(control);
    }

private:
    widgets::ScannerKeys m_keys{{.slowKeyMs = slowKeyMs, .quietMs = quietMs, .forgetMs = quietMs}};
};

} // namespace

ScanInput::ScanInput(QWidget &window, quint32 forgetMs, Handlers handlers)
    : QObject(&window),
      m_handlers(std::move(handlers)),
      m_keys({.slowKeyMs = slowKeyMs, .quietMs = quietMs, .forgetMs = forgetMs})
{
    constexpr std::chrono::milliseconds interval(100);
    window.installEventFilter(this);
    widgets::previewKeys(window, [this](const QKeyEvent &key) { return take(key); });
    m_timer.callOnTimeout(this, [this] {
        if (const std::optional<QString> code = m_keys.takeCode(averageGap()))
            hand(*code);
    });
    m_timer.start(interval);
}

void ScanInput::guardAllWindows()
{
    qApp->installEventFilter(new Guard(qApp));
}

bool ScanInput::eventFilter(QObject *, QEvent *event)
{
    // Half a code must not be joined to keys that come once the window is back.
    if (event->type() == QEvent::Hide || event->type() == QEvent::WindowDeactivate)
        m_keys.clear();
    return false;
}

bool ScanInput::take(const QKeyEvent &key)
{
    if (isEnter(key))
        return takeEnter();
    if (key.key() == Qt::Key_Escape)
        m_keys.clear();
    if (!isText(key) || key.isAutoRepeat())
        return false;
    const bool begins = m_keys.add(key);
    if (begins && m_handlers.textBegins)
        m_handlers.textBegins();
    if (m_handlers.textBegins)
        return false;
    // Where no key reaches a control, a space as the first key is the exception, so that it still
    // presses the focused button. A space within a code is text.
    const bool pressesButton = begins && key.key() == Qt::Key_Space;
    if (pressesButton)
        m_keys.clear();
    return !pressesButton;
}

quint32 ScanInput::averageGap() const
{
    return m_handlers.textBegins ? m_keys.textFieldMs : slowKeyMs;
}

bool ScanInput::takeEnter()
{
    const bool isScanned = m_keys.isBurst(averageGap());
    const QString text = m_keys.takeText();
    // isCode is called without a test, unlike textBegins, and must be set. It is asked only about
    // text that came too slowly for a scan.
    if (!text.isEmpty() && (isScanned || m_handlers.isCode(text))) {
        hand(text);
        return true;
    }
    // Some scanners send a line feed behind it.
    return !m_handlers.textBegins || platform::tick32() - m_lastCode < quietMs;
}

// Queued: a handler may open a dialog and wait in it, and neither a key nor a timer may wait with it.
void ScanInput::hand(const QString &code)
{
    m_lastCode = platform::tick32();
    // With `this` as the context, a call still queued is dropped when the ScanInput is destroyed.
    QMetaObject::invokeMethod(
        this, [this, code] { m_handlers.scanned(code); }, Qt::QueuedConnection);
}

} // namespace formation
