/*
 * Gives a child window its link to the frame around it and to the shell. An event filter on the
 * parent records the last normal place, which painting falls back on while the window is
 * minimised. Calls that need complete data run at once or wait in a list until a derived class
 * reports that loading has ended. A timer asks the shell for automatic refreshes, at an interval
 * that the user enters.
 */
#include "datamgmt/frame/childwindow.h"

#include "datamgmt/frame/boxes.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"

#include <QApplication>
#include <QMdiSubWindow>

namespace datamgmt {

ChildWindow::ChildWindow(Shell &shell, const QString &kind, const QString &caption)
    : kind(kind), m_shell(shell), m_caption(caption)
{
    setWindowTitle(caption);
    Timer1.callOnTimeout(this, &ChildWindow::Timer1Timer);
}

void ChildWindow::setUnsaved()
{
    LocalUnsaved = m_shell.UnSavedData = true;
}

bool ChildWindow::event(QEvent *event)
{
    // The parent can change after construction, so the filter is installed whenever a new one is
    // set. Without it m_place would stay empty.
    if (event->type() == QEvent::ParentChange && parent())
        parent()->installEventFilter(this);
    return QWidget::event(event);
}

bool ChildWindow::eventFilter(QObject *frame, QEvent *event)
{
    const bool isPlaced = event->type() == QEvent::Move || event->type() == QEvent::Resize;
    const QWidget *const window = parentWidget();
    // Minimising and maximising also move and resize the frame; those geometries must not
    // overwrite the normal place.
    if (isPlaced && frame == window && !window->isMinimized() && !window->isMaximized())
        m_place = window->geometry();
    return QWidget::eventFilter(frame, event);
}

bool ChildWindow::isMinimised() const
{
    return parentWidget() && parentWidget()->isMinimized();
}

void ChildWindow::showFileName(const QString &chartFile, bool isOpened)
{
    setWindowTitle(
        QString("%1:    %2").arg(isOpened ? openedCaption() : m_caption, platform::fileNameOf(chartFile)));
}

void ChildWindow::whenComplete(const QString &command, std::function<void()> call)
{
    // Here the call runs before whenComplete returns, otherwise after it, so a caller can't rely
    // on either order.
    if (!isLoading())
        return call();
    m_whenComplete.push_back({std::move(call), m_shell.noteWaiting(command)});
}

void ChildWindow::loadingEnded()
{
    // They may open dialogs; whoever tells us still has work to do.
    for (const WaitingCall &waiting : std::exchange(m_whenComplete, {}))
        QMetaObject::invokeMethod(this, waiting.call, Qt::QueuedConnection);
    // Directly connected slots run now, before the calls queued above, which wait for the event
    // loop.
    Q_EMIT completed();
}

void ChildWindow::paintOnPage(QPainter &painter, QSize page)
{
    const QSizeF room = m_shell.clientSize().expandedTo({1, 1});
    const double across = page.width() / room.width(), down = page.height() / room.height();
    const QRect ground = isMinimised() || !parentWidget() ? place() : parentWidget()->geometry();
    const QPoint from(qRound(ground.x() * across), qRound(ground.y() * down));
    // Both edges are rounded, not the width, so that neighbours still meet. At a scale of 2.5 a
    // window at x = 101 with width 201 goes from 253 to 755, where a window at x = 302 begins. A
    // rounded width of 503 would end at 756 and overlap it.
    const QPoint to(qRound((ground.x() + ground.width()) * across),
                    qRound((ground.y() + ground.height()) * down));
    paint(painter, {from, QSize(to.x() - from.x(), to.y() - from.y())}, page);
}

void ChildWindow::AutoRefresh1Click()
{
    using platform::Button;
    const Button answer =
        platform::ask({.text = "Would you like to setup Auto Refresh with time intervals in seconds? "
                               "(Click No to not use Auto Refresh.)",
                       .severity = platform::Severity::Question,
                       .buttons = {Button::Yes, Button::No, Button::Cancel}});
    if (answer != Button::Cancel) {
        bool isOn = answer == Button::Yes;
        if (isOn) {
            constexpr int shortest = 5, usual = 10;
            const auto text =
                platform::askText("Auto Refresh Chart", "Enter the time interval in seconds (minimum 5s):",
                                  QString::number(AutoRefInt < 1 ? usual : AutoRefInt));
            const std::optional<int> seconds = platform::parseInt(text.value_or(QString()));
            isOn = seconds && *seconds >= shortest;
            // A refused entry also forgets the former interval: "3" gives 0 and stops the timer,
            // and the next time 10 is proposed again. Answering No leaves the number as it is, to
            // be proposed later.
            AutoRefInt = isOn ? *seconds : 0;
            if (text && !isOn)
                tell(seconds ? "5 is the smallest legal number." : *text + " is not a valid number.");
        }
        Timer1.setInterval(std::chrono::seconds(AutoRefInt));
        isOn ? Timer1.start() : Timer1.stop();
    }
    // Clicking a checkable item has already toggled its mark. This sets it back to what the timer
    // does, also after Cancel or a refused number.
    m_autoRefresh->setChecked(Timer1.isActive());
}

void ChildWindow::Timer1Timer()
{
    // New data must not arrive under an open menu, dialog or held mouse button. A skipped tick
    // isn't made up for; the next one comes a full interval later.
    const bool isBusy = QApplication::activePopupWidget() || QApplication::activeModalWidget()
                        || QApplication::mouseButtons() != Qt::NoButton || isLoading();
    if (!isBusy && !isMinimised() && QApplication::applicationState() == Qt::ApplicationActive)
        m_shell.refreshAll(true);
}

void ChildWindow::stepThroughFiles(ShellCommand command)
{
    if (!m_shell.glbBrowse)
        return tell("Please choose a Browse filter under File first.");
    m_shell.command(command)->trigger();
}

} // namespace datamgmt
