#include "frontend/status/window/mainstatus.h"

#include "frontend/maintenance/chambers/evmonitorform.h"
#include "frontend/maintenance/menu/checkout.h"
#include "frontend/start/dialogs.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/status/chart/chartview.h"
#include "frontend/status/commands/startcommand.h"
#include "frontend/status/detailed/detailedview.h"
#include "widgets/program.h"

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
        return "Choose a channel and tick the values to draw. A point is added every second.";
    case MainStatus::Quick:
        return "A click selects a channel for a start. A right click sets up what the tiles show.";
    default:
        return "A click, or Ctrl+Space, selects a channel for a start; dragging selects several.\n"
               "Commands for one channel act on the outlined one. A right click lists them.\n"
               "A double click shows the channel in detail.";
    }
}

} // namespace

// A question that opened inside the main timer or a wait of the engine would hold them up. The command waits,
// and keeps its channel.
void MainStatus::outsideTimer(const std::function<void()> &command)
{
    constexpr int retryMs = 10;
    if (m_shutdown.isStopping()) // a question would hold up the stops that are still to be sent
        return;
    if (!mainLoop().isInsideWork())
        return command();
    QTimer::singleShot(retryMs, this, [this, command, channel = m_channels.current()] {
        if (channel != m_channels.current())
            m_channels.setCurrent(channel);
        outsideTimer(command);
    });
}

void MainStatus::main_menu(Command command)
{
    if (!heeds(command))
        return;
    showStatus("Messages");
    const std::optional<RuntimeError> error = trapped([&] { dispatch(command); });
    if (error && command == Command::StartTest)
        alert("Menu error " + error->text());
}

// Somebody may have left the dialog or the page open, and the next one has to stop a cell.
bool MainStatus::heeds(Command command) const
{
    return command == Command::Suspend || !(m_checkout || isStartDialogVisible());
}

void MainStatus::dispatch(Command command)
{
    switch (command) {
    case Command::Detailed:
        return showDetails(m_channels.current());
    case Command::Intermediate:
        return;
    case Command::Maintenance:
        return showMaintenance();
    case Command::Suspend:
        return suspendOrResume(suspendCommand, openSuspendDialog);
    case Command::Resume:
        return suspendOrResume(resumeCommand, openResumeDialog);
    case Command::ClearChannel:
        return onChannel(clearChannel);
    case Command::ClearAll:
        return clearAllCompleted();
    case Command::ResetAll:
        return resetAllChannels();
    case Command::Help:
        return widgets::showHelp({}, helpFor(tab()));
    case Command::StartTest:
        return startTests();
    case Command::StopAndReset:
        onChannel(stopAndReset);
        return selectTab(tab());
    case Command::JumpTo:
        if (tab() != Detailed)
            return alert("This feature only works from the detailed tab.");
        return onChannel([this](int channel) { jumpCommand(*this, channel); });
    case Command::FraDetails:
        return dll::ShowFRAForms();
    case Command::SmbDetails:
        return onChannel(settings().SMB4_Boards < 1 ? dll::ShowSMBDetails : dll::ShowSMB4Details);
    case Command::FunctionsDetails:
        return onChannel(dll::ShowAlgDetails);
    case Command::SystemDetails:
        return onChannel(dll::ShowT4Details);
    case Command::StartWithFile:
        return startWithFile();
    case Command::CommStats:
        return dll::ShowCommStats();
    }
}

// The current channel; none while the detailed view's box holds something else.
std::optional<int> MainStatus::commandChannel() const
{
    return tab() == Detailed ? m_detailed->channel() : m_channels.current();
}

std::optional<int> MainStatus::channelOfTab() const
{
    return tab() == Chart ? m_chart->channel() : commandChannel();
}

void MainStatus::onChannel(const std::function<void(int)> &act) const
{
    const std::optional<int> channel = commandChannel();
    if (!channel) // the last one's readings still stand there
        return alert("Enter the number of a channel first.");
    act(*channel);
}

void MainStatus::suspendOrResume(void (*forOne)(int), void (*openDialog)(QWidget &))
{
    if (tab() != Detailed && m_scannedChannel != m_channels.current())
        return openDialog(*this);
    m_scannedChannel.reset();
    onChannel(forOne);
}

void MainStatus::startTests()
{
    const bool fromBarcode = m_scannedChannel.has_value();
    if (!RunStartDialogs(*this, {.channel = commandChannel(),
                                 .fromChartTab = tab() == Chart,
                                 .fromDetailedTab = tab() == Detailed,
                                 .fromBarcode = fromBarcode}))
        return;
    // A message box before the dialog has swallowed the next channel's label.
    if (fromBarcode && !m_scannedChannel)
        return cancelStartDialog();
    m_scannedChannel.reset();
    m_channels.setCurrent(state().CurrentChannel); // the dialog may have made the selected one current
}

void MainStatus::showDetails(int channel)
{
    if (stateOf(channel) == ChannelState::Problem)
        dll::DispProblem(channel);
    m_channels.setCurrent(channel);
    selectTab(Detailed);
}

void MainStatus::showChambers()
{
    if (!m_chamberMonitor)
        m_chamberMonitor = new EVMonitorForm(this);
    m_chamberMonitor->show();
    m_chamberMonitor->raise();
    m_chamberMonitor->activateWindow();
}

} // namespace frontend
