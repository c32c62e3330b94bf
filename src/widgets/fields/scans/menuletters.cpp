#include "widgets/fields/scans/menuletters.h"

#include "platform/messages.h"
#include "platform/time/clock.h"
#include "platform/uithread.h"
#include "widgets/fields/scans/scanner.h"
#include "widgets/input/quickkeys.h"

#include <QApplication>
#include <QEventLoop>
#include <QKeyEvent>
#include <QWindow>

namespace widgets {
namespace {

constexpr std::chrono::milliseconds longestWait(300), busyTime(30), longestOpening(500), lookInterval(5);

QWidgetList openWindows()
{
    QWidgetList open = QApplication::topLevelWidgets();
    open.removeIf([](const QWidget *window) {
        return !window->isVisible() || window->windowType() == Qt::ToolTip
               || window->testAttribute(Qt::WA_ShowWithoutActivating);
    });
    return open;
}

// A dialog that has just opened isn't active yet.
QWidget *windowForKeys(const QWidgetList &before)
{
    if (QWidget *popup = QApplication::activePopupWidget())
        return popup;
    QWidgetList opened = openWindows();
    opened.removeIf([&](QWidget *window) { return before.contains(window); });
    QWidget *modal = QApplication::activeModalWidget(); // the others take no key
    if (!opened.isEmpty())
        return opened.contains(modal) ? modal : opened.front();
    return modal ? modal : QApplication::activeWindow();
}

// The window manager makes a window active a moment after it has opened, or the one in front of it has
// closed. Until then keys stay with the window system.
void awaitKeys(const std::function<bool()> &isActive)
{
    if (isActive())
        return;
    int looks = longestOpening / lookInterval; // no clock: a busy program hears late that it is active
    QEventLoop waiting;
    QTimer look;
    look.callOnTimeout(&waiting, [&] {
        if (isActive() || --looks == 0)
            waiting.quit();
    });
    look.start(lookInterval);
    platform::waitForWork(waiting);
}

} // namespace

MenuLetters::MenuLetters(QObject *parent) : QObject(parent)
{
    m_wait.setSingleShot(true);
    m_wait.callOnTimeout(this, &MenuLetters::endWait);
}

bool MenuLetters::take(QMenu &menu, const QKeyEvent &key)
{
    const quint32 stamp = key.timestamp() ? quint32(key.timestamp()) : platform::tick32();
    // People are as quick with Enter behind a letter, or with Alt, and no code is a single one.
    const bool endsLetter =
        key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter || key.key() == Qt::Key_Alt;
    const bool isScanned =
        m_lastText && stamp - *m_lastText < ScannerTimes().slowKeyMs && !(m_held && endsLetter);
    const bool isLetter = !key.text().isEmpty() && key.text().front() >= u' ' && !key.isAutoRepeat()
                          && !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier));
    if (isLetter)
        m_lastText = stamp;
    if (isScanned) {
        m_held.reset();
        return true;
    }
    if (m_held) {
        m_next.reset(key.clone());
        carryOut();
        return true;
    }
    if (!isLetter)
        return false;
    m_menu = &menu;
    // All keys go to its own window, and are lost with that if they are on their way as it closes.
    menu.windowHandle()->setKeyboardGrabEnabled(false);
    m_held.reset(key.clone());
    m_sinceLetter.start();
    m_wait.start(longestWait);
    return true;
}

// While the program was busy, or input was held, a key may have come that it sees only now. It may stay busy:
// this waits once.
void MenuLetters::endWait()
{
    if (platform::isInputHeld())
        return m_wait.start(lookInterval);
    const auto waited = m_wait.intervalAsDuration();
    const bool wasHeld = waited == lookInterval;
    const bool wasBusy = waited == longestWait && m_sinceLetter.hasExpired((longestWait + busyTime).count());
    if (wasHeld || wasBusy)
        m_wait.start(busyTime);
    else
        carryOut();
}

void MenuLetters::carryOut()
{
    m_wait.stop();
    const std::unique_ptr<QKeyEvent> letter = std::move(m_held);
    if (!letter)
        return;
    m_before = openWindows();
    // The command may open a dialog and wait in it.
    QMetaObject::invokeMethod(this, &MenuLetters::passOn, Qt::QueuedConnection);
    if (m_menu && m_menu->isVisible())
        QApplication::sendEvent(m_menu, letter.get());
    passOn(); // or other keys would come first
}

void MenuLetters::passOn()
{
    if (m_before && platform::isInputHeld()) // the command works before it opens its dialog
        return QTimer::singleShot(lookInterval, this, &MenuLetters::passOn);
    const std::optional<QWidgetList> before = std::exchange(m_before, {});
    if (!before)
        return;
    const std::unique_ptr<QKeyEvent> next = std::move(m_next);
    // A dialog that a key has closed before it was active would be taken for the active window from then on,
    // and no letter would open a menu.
    awaitKeys([&before] {
        const QWidget *opened = windowForKeys(*before);
        return !opened || opened->isActiveWindow();
    });
    const QWidget *window = windowForKeys(*before);
    if (!next || !window || !window->windowHandle())
        return;
    awaitQuickEnter();
    QApplication::sendEvent(window->windowHandle(), next.get());
    awaitKeys([] { return QApplication::activeWindow() && QApplication::activeWindow()->isVisible(); });
}

} // namespace widgets
