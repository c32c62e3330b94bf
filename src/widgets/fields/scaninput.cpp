#include "widgets/fields/scaninput.h"

#include "platform/time/clock.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMessageBox>

namespace widgets {
namespace {

constexpr quint32 slowKeyMs = 65, quietMs = 100, lookMs = 100;
// Keys may be held up behind other work, and half a code must not pass for a whole one.
constexpr quint32 patientMs = 300;

// Some scanners send a line feed in its place, or behind it.
bool isEnter(const QKeyEvent &key)
{
    return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter || key.text() == u"\n";
}

bool isText(const QKeyEvent &key)
{
    return !key.text().isEmpty() && key.text().front() >= u' '
           && !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
}

bool takesText(const QObject *control)
{
    return !control->property("readOnly").toBool()
           && (qobject_cast<const QLineEdit *>(control) || qobject_cast<const QAbstractSpinBox *>(control)
               || control->inherits("QPlainTextEdit") || control->inherits("QTextEdit"));
}

// Such a box takes a letter alone for the button that has it underlined.
bool isMessageBox(const QWidget *window)
{
    return qobject_cast<const QMessageBox *>(window);
}

// On a question for Yes or No the kit takes Escape for No. Here it belongs to the scanner.
bool hasNoWayOut(const QWidget *window)
{
    const auto *box = qobject_cast<const QMessageBox *>(window);
    return box && box->escapeButton() && box->standardButton(box->escapeButton()) == QMessageBox::No;
}

// A box that opens while somebody scans would be answered by the next codes.
class Guard final : public QObject
{
public:
    enum Scope { AllWindows, MessageBoxes };

    Guard(QObject *parent, Scope scope, std::function<void(const QString &)> lost)
        : QObject(parent),
          m_scope(scope),
          m_lost(std::move(lost)),
          m_keys({.slowKeyMs = scope == AllWindows ? slowKeyMs : ScannerKeys::slowKeyMs,
                  .quietMs = quietMs,
                  .forgetMs = patientMs})
    {}

    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress || !event->spontaneous() || !receiver->isWidgetType())
            return false;
        const auto *control = static_cast<QWidget *>(receiver);
        const QWidget *window = control->window();
        if (control->focusProxy()) // the list under a field that completes what is typed
            control = control->focusProxy();
        if (window->findChild<ScanInput *>(QString(), Qt::FindDirectChildrenOnly))
            return false;
        const auto &key = *static_cast<QKeyEvent *>(event);
        if (key.key() == Qt::Key_Escape)
            return m_scope == AllWindows && hasNoWayOut(window);
        // A box may open in the middle of a code.
        const bool isGuarded = m_scope == AllWindows || isMessageBox(window);
        const quint32 now = platform::tick32();
        if (isEnter(key)) {
            m_keys.takeCodeBefore(key, patientMs); // that one ended without Enter
            const bool isScanned = m_keys.isBurst() || now - m_lastText < quietMs;
            m_keys.clear();
            return isGuarded && isScanned && !takesText(control); // a password may be typed fast
        }
        if (!isText(key))
            return false;
        m_keys.add(key);
        m_lastText = now;
        if (!isGuarded)
            return false;
        const bool isLost = m_keys.isBurst() && !takesText(control);
        if (isLost)
            m_lost(m_keys.text());
        return isMessageBox(window) ? key.key() != Qt::Key_Space || !m_keys.isAtFirstKey() : isLost;
    }

private:
    const Scope m_scope;
    const std::function<void(const QString &)> m_lost;
    quint32 m_lastText = 0;
    ScannerKeys m_keys; // as slow as the program's own windows take them
};

} // namespace

ScanInput::ScanInput(QWidget &window, quint32 forgetMs, Handlers handlers)
    : QObject(&window),
      m_handlers(std::move(handlers)),
      m_keys({.slowKeyMs = slowKeyMs,
              .quietMs = m_handlers.textBegins ? quietMs : patientMs,
              .forgetMs = forgetMs,
              .pauseMs = patientMs})
{
    constexpr std::chrono::milliseconds interval(lookMs);
    window.installEventFilter(this);
    previewKeys(window, [this](const QKeyEvent &key) { return take(key); });
    m_timer.callOnTimeout(this, &ScanInput::look);
    m_timer.start(interval);
}

void ScanInput::awaitPause()
{
    m_awaitsPause = true;
    m_noisyUntil = platform::tick32();
}

void ScanInput::look()
{
    const quint32 now = platform::tick32();
    const bool wasHeldUp = now - std::exchange(m_lastLook, now) > 2 * lookMs; // and so were keys
    if (m_awaitsPause) {
        if (wasHeldUp || !static_cast<QWidget *>(parent())->isActiveWindow())
            m_noisyUntil = now;
        m_awaitsPause = now - m_noisyUntil <= patientMs;
    } else if (const std::optional<QString> code = wasHeldUp ? std::nullopt : m_keys.takeCode(averageGap())) {
        hand(*code);
    }
}

void ScanInput::guardAllWindows(std::function<void(const QString &)> lost)
{
    qApp->installEventFilter(new Guard(qApp, Guard::AllWindows, std::move(lost)));
}

void ScanInput::guardMessageBoxes(QObject *owner, std::function<void(const QString &)> lost)
{
    qApp->installEventFilter(new Guard(owner, Guard::MessageBoxes, std::move(lost)));
}

bool ScanInput::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Hide || event->type() == QEvent::WindowDeactivate)
        clear();
    return false;
}

void ScanInput::clear()
{
    m_keys.clear();
    m_handlers.collected({});
}

bool ScanInput::take(const QKeyEvent &key)
{
    if (m_awaitsPause) {
        m_noisyUntil = platform::tick32();
        return true;
    }
    if (isEnter(key))
        return takeEnter();
    if (key.key() == Qt::Key_Escape)
        clear();
    const bool isTaken = isText(key) && !key.isAutoRepeat() && takeText(key);
    m_handlers.collected(m_keys.text());
    return isTaken;
}

bool ScanInput::takeText(const QKeyEvent &key)
{
    if (m_handlers.textBegins) {
        if (m_keys.add(key))
            m_handlers.textBegins();
        return false;
    }
    if (const std::optional<QString> code = m_keys.takeCodeBefore(key, quietMs))
        hand(*code);
    const bool pressesButton = m_keys.add(key) && key.key() == Qt::Key_Space;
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
    if (!text.isEmpty() && (isScanned || m_handlers.isCode(text))) {
        hand(text);
        return true;
    }
    // The line feed behind an Enter.
    return !m_handlers.textBegins || platform::tick32() - m_lastCode < quietMs;
}

// Queued: a handler may open a dialog and wait in it, and neither a key nor a timer may wait with it.
void ScanInput::hand(const QString &code)
{
    m_lastCode = platform::tick32();
    m_handlers.collected({});
    QMetaObject::invokeMethod(
        this, [this, code] { m_handlers.scanned(code); }, Qt::QueuedConnection);
}

} // namespace widgets
