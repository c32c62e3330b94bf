#include "widgets/fields/scans/menuletters.h"

#include "platform/time/clock.h"
#include "widgets/fields/quickclicks.h"
#include "widgets/fields/scans/scanner.h"

#include <QApplication>
#include <QKeyEvent>
#include <QWindow>

namespace widgets {
namespace {

constexpr std::chrono::milliseconds longestWait(300);

QWidgetList openWindows()
{
    QWidgetList open = QApplication::topLevelWidgets();
    open.removeIf([](const QWidget *window) {
        return !window->isVisible() || window->windowFlags().testFlag(Qt::WindowDoesNotAcceptFocus);
    });
    return open;
}

// A dialog that has just opened isn't active yet.
QWidget *windowForKeys(const QWidgetList &before)
{
    if (QWidget *popup = QApplication::activePopupWidget())
        return popup;
    const QWidgetList now = openWindows();
    const auto opened = std::ranges::find_if(now, [&](QWidget *each) { return !before.contains(each); });
    if (opened != now.end())
        return *opened;
    return QApplication::activeModalWidget() ? QApplication::activeModalWidget()
                                             : QApplication::activeWindow();
}

} // namespace

MenuLetters::MenuLetters(QObject *parent) : QObject(parent)
{
    m_wait.setSingleShot(true);
    m_wait.callOnTimeout(this, &MenuLetters::carryOut);
}

bool MenuLetters::take(QMenu &menu, const QKeyEvent &key)
{
    const quint32 stamp = key.timestamp() ? quint32(key.timestamp()) : platform::tick32();
    const bool isEnter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    // People are as quick with Enter behind a letter, and no code is a single one.
    const bool isScanned =
        m_lastText && stamp - *m_lastText < ScannerTimes().slowKeyMs && !(m_held && isEnter);
    const bool isLetter = !key.text().isEmpty() && key.text().front() >= u' ' && !key.isAutoRepeat()
                          && !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier));
    if (isLetter)
        m_lastText = stamp;
    if (isScanned) {
        m_held.reset();
        return true;
    }
    if (m_held) {
        passOn(key);
        carryOut();
        return true;
    }
    if (!isLetter)
        return false;
    m_menu = &menu;
    m_held.reset(key.clone());
    m_wait.start(longestWait);
    return true;
}

void MenuLetters::carryOut()
{
    m_wait.stop();
    const std::unique_ptr<QKeyEvent> letter = std::move(m_held);
    if (letter && m_menu && m_menu->isVisible())
        QApplication::sendEvent(m_menu, letter.get());
}

// Behind the held letter, whose command may open a window and wait in it.
void MenuLetters::passOn(const QKeyEvent &key)
{
    QTimer::singleShot(0, this, [before = openWindows(), next = std::shared_ptr<QKeyEvent>(key.clone())] {
        const QWidget *window = windowForKeys(before);
        if (!window || !window->windowHandle())
            return;
        awaitQuickEnter();
        QApplication::sendEvent(window->windowHandle(), next.get());
    });
}

} // namespace widgets
