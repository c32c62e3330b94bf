/*
 * Carries out the commands of the main status window. main_menu drops a command that heeds refuses
 * and runs the others through dispatch under a trap. Most commands for a channel pass through
 * onAimed, which asks for a number if there is no aim; presentAim derives the aim from the tab in
 * view. outsideTimer puts a command off until the main loop is outside its own work, and drops it
 * once a shutdown is stopping the tests.
 */
#include "frontend/status/window/mainstatus.h"

#include "frontend/maintenance/chambers/evmonitorform.h"
#include "frontend/maintenance/menu/checkout.h"
#include "frontend/start/dialogs.h"
#include "frontend/start/suspend/commands.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/status/chart/chartview.h"
#include "frontend/status/commands/startcommand.h"
#include "frontend/status/detailed/detailedview.h"
#include "widgets/program.h"

#include <QScopeGuard>
#include <QStackedWidget>

namespace frontend {
namespace {

QString helpFor(MainStatus::Tab tab)
{
    switch (tab) {
    case MainStatus::Detailed:
        return "Commands act on the channel in the box \"Channel\". A click on its state selects it for a "
               "start.\n"
               "\"Yes\" in the steps lists all limits, end conditions or reports of that step.";
    case MainStatus::Chart:
        return "Choose a channel and tick the values to draw. A point is added every second.\n"
               "Commands act on the channel in the box \"Channel\".";
    case MainStatus::Quick:
        return "A click selects a channel for a start. A right click sets up what the tiles show.";
    default:
        return "A click, or Ctrl+Space, selects a channel for a start; dragging selects several.\n"
               "Commands for one channel act on the outlined one. A right click lists them, and \"Start test\" "
               "there is for that one alone.\n"
               "A double click shows the channel in detail.";
    }
}

} // namespace

// A question that opened inside the main timer or a wait of the engine would hold them up.
void MainStatus::outsideTimer(const std::function<void()> &command)
{
    constexpr int retryMs = 10;
    if (m_shutdown.isStopping()) // a question would hold up the stops that are still to be sent
        return;
    // Runs the command at once if possible. Otherwise it tries again every 10 ms, and each try
    // looks at the shutdown first, so a command that was waiting when the stops began is dropped.
    // With this window as context, Qt also drops a waiting try when the window is destroyed.
    if (!mainLoop().isInsideWork())
        return command();
    QTimer::singleShot(retryMs, this, [this, command] { outsideTimer(command); });
}

void MainStatus::main_menu(Command command, const std::optional<Aim> &aim)
{
    if (!heeds(command))
        return;
    // Written before the command runs, so that a message of the command itself stays on show.
    showStatus("Messages");
    const std::optional<RuntimeError> error = trapped([&] { dispatch(command, aim); });
    if (error && command == Command::StartTest)
        alert("Menu error " + error->text());
}

// Somebody may have left the dialog or the page open, and the next one has to stop a cell.
bool MainStatus::heeds(Command command) const
{
    // Suspend is tested first and so passes whatever is open; the other commands need the
    // checkout, the blank page and the start dialog to be out of the way.
    return command == Command::Suspend
           || !(m_checkout || m_pages->currentWidget() == m_blankPage || isStartDialogVisible());
}

void MainStatus::dispatch(Command command, const std::optional<Aim> &aim)
{
    switch (command) {
    case Command::Detailed:
        return showDetails(m_channels.current());
    case Command::Intermediate:
        return;
    case Command::Maintenance:
        return showMaintenance();
    case Command::Suspend:
        // The one aimed command that also works without an aim: a single channel is suspended at
        // once, several or none lead to the dialog.
        return aim && aim->isForOneChannel() ? suspendCommand(aim->channel) : openSuspendDialog(*this, aim);
    case Command::Resume:
        // onAimed returns a function, which the trailing (aim) calls straight away. One channel is
        // resumed directly, several through the dialog.
        return onAimed([this](const Aim &one) {
            one.isForOneChannel() ? start::resumeSelected(one) : openResumeDialog(*this, one);
        })(aim);
    case Command::ClearChannel:
        return onAimed(clearChannel)(aim);
    case Command::ClearAll:
        return clearAllCompleted();
    case Command::ResetAll:
        return resetAllChannels();
    case Command::Help:
        return widgets::showHelp({}, helpFor(tab()));
    case Command::StartTest:
        return onAimed([this](const Aim &one) { startTests(one); })(aim);
    case Command::StopAndReset: {
        // Marks the time in which the question is open. The guard below ends it on every way out
        // of the block, also when the command throws.
        m_asksForReset = true;
        // Queued: this window may still have to hear the code that has answered the question.
        const auto answered = qScopeGuard([this] {
            QMetaObject::invokeMethod(
                this, [this] { m_asksForReset = false; }, Qt::QueuedConnection);
        });
        onAimed(stopAndReset)(aim);
        return selectTab(tab());
    }
    case Command::JumpTo:
        if (tab() != Detailed)
            return alert("This feature only works from the detailed tab.");
        return onAimed([this](const Aim &one) { jumpCommand(*this, one); })(aim);
    case Command::FraDetails:
        return dll::ShowFRAForms();
    case Command::SmbDetails:
        return onAimed([](const Aim &one) {
            settings().SMB4_Boards < 1 ? dll::ShowSMBDetails(one.channel) : dll::ShowSMB4Details(one.channel);
        })(aim);
    case Command::FunctionsDetails:
        return onAimed([](const Aim &one) { dll::ShowAlgDetails(one.channel); })(aim);
    case Command::SystemDetails:
        return onAimed([](const Aim &one) { dll::ShowT4Details(one.channel); })(aim);
    case Command::StartWithFile:
        return startWithFile();
    case Command::CommStats:
        return dll::ShowCommStats();
    }
}

// Without a number the last channel's readings may still stand there.
MainStatus::AimedCommand MainStatus::onAimed(const std::function<void(const Aim &)> &act)
{
    // The action is captured by value, because the returned function may be called after the
    // argument is gone.
    return [act](const std::optional<Aim> &aim) {
        aim ? act(*aim) : alert("Enter the number of a channel first.");
    };
}

// What the tab shows.
std::optional<Aim> MainStatus::presentAim() const
{
    // A box without a channel gives no aim, which makes onAimed ask for a number.
    const auto inBox = [](std::optional<int> channel, Aim::From page) {
        return channel ? std::optional(aimAt(*channel, page)) : std::nullopt;
    };
    switch (tab()) {
    case Detailed:
        return inBox(m_detailed->channel(), Aim::From::Detailed);
    case Chart:
        return inBox(m_chart->channel(), Aim::From::Chart);
    default:
        return aimAt(m_channels.current());
    }
}

void MainStatus::startTests(const Aim &aim)
{
    // The next channel's label may have been scanned at a question before the dialog.
    const auto isOutdated = [&] {
        // Only an aim taken from a label can be outdated: the label is gone, or it names another
        // channel, such as 5 when the aim is for 3.
        return aim.from == Aim::From::Label && (!m_label || m_label->channel != aim.channel);
    };
    // Asked twice: before the dialogs, so that none opens for an old label, and after them,
    // because the label may have changed while they ran. In that case the start dialog is
    // cancelled again.
    if (!isOutdated() && RunStartDialogs(*this, aim) && isOutdated())
        cancelStartDialog();
}

void MainStatus::showDetails(int channel)
{
    if (stateOf(channel) == ChannelState::Problem)
        dll::DispProblem(channel);
    // The current channel has to be set before the detailed view is told to show it.
    m_channels.setCurrent(channel);
    m_detailed->showCurrentChannel();
    selectTab(Detailed);
}

void MainStatus::showChambers()
{
    // Made at the first call and kept. Later calls bring the same form back to the front, for
    // which show() alone is not enough when it is already open behind other windows.
    if (!m_chamberMonitor)
        m_chamberMonitor = new EVMonitorForm(this);
    m_chamberMonitor->show();
    m_chamberMonitor->raise();
    m_chamberMonitor->activateWindow();
}

} // namespace frontend
