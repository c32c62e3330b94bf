/*
 * Runs the periodic work of the main timer in three branches. The public entry of a branch calls
 * its steps under trapped(), so an error ends that pass, and the log gets the error number with
 * the step where it happened. The three share m_step, which is set just before a piece of work and
 * read after a failure. Stopwatch laps split a pass into shares, which go to the log when the pass
 * took too long. What the shell, the engine and the window modes ask for comes together in
 * serveShell, which passes it on to the BranchWindow.
 */
#include "frontend/status/timers/branches.h"

#include "frontend/startup/engine/channelcommands.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/remote/requestfolder.h"
#include "frontend/startup/state/channelcells.h"
#include "frontend/startup/state/mainwindow.h"
#include "frontend/status/shutdown/stopsweep.h"
#include "frontend/status/timers/autotestcommands.h"
#include "frontend/status/timers/combinedchannels.h"
#include "frontend/status/timers/steps.h"
#include "platform/files/files.h"
#include "platform/time/clock.h"
#include "records/sysevent.h"

#include <ranges>

namespace frontend {
namespace {

// Counted in calls of UpdateTimerVB: at 100 ms a call, the status is read every 200 ms and the
// visible view redrawn once a second.
constexpr int ticksPerStatus = 2, ticksPerView = 10;
constexpr int heartbeatMs = 10'000;
constexpr int longestUpdateMs = 500, longestBranchMs = 1000;
constexpr quint16 minimizeBit = 1, hideBit = 2; // of WindowModeRequest

// An event holds three numbers, so an overrun is spread over several: the TooLong code carries the
// total, the FirstSteps and LastSteps codes its shares.
enum OverrunEvent {
    UpdateTooLong = 211,
    CommTooLong = 212,
    HeartbeatTooLong = 213,
    UpdateFirstSteps = 219,
    UpdateLastSteps = 220,
    CommFirstSteps = 222,
    CommLastSteps = 223,
};

void reportTimes(OverrunEvent code, int first, int second = 0, int third = 0)
{
    reportEvent({.type = 0, .code = code, .p1 = first, .p2 = second, .p3 = third});
}

// In milliseconds.
class Stopwatch
{
public:
    // Returns the time since the lap before, or since construction for the first one, and starts
    // the next. The laps therefore add up to total().
    int lap()
    {
        const qint64 before = std::exchange(m_last, dll::GetTickCountCurrency());
        return int(m_last - before);
    }
    int total() const { return int(m_last - m_start); } // up to the last lap

private:
    // Must stay declared before m_last, which is initialised from it.
    qint64 m_start = dll::GetTickCountCurrency();
    qint64 m_last = m_start;
};

// The scope object lives exactly as long as the work and is also destroyed when the work throws,
// so a failing step does not leave its slot open.
template<typename Work>
void profiled(int slot, Work &&work)
{
    const Profiled scope(slot);
    work();
}

} // namespace

void TimerBranches::UpdateTimerVB()
{
    // After an error m_step still holds the step that was under way, which is what the event
    // needs.
    if (const auto error = trapped([this] { updateSteps(); }))
        reportBranchError(error->number, Routine::UpdateTimerVB, m_step);
}

void TimerBranches::updateSteps()
{
    Stopwatch watch;
    const Profiled whole(ProfileSlot::UpdateTimerVB);
    m_step = UpdateStep::Housekeeping;
    dll::UpdateTimer();
    const int housekeeping = watch.lap();

    m_step = UpdateStep::Barcode;
    profiled(ProfileSlot::Barcode, [this] { m_window.CheckBarcodeTimeout(); });
    const int barcode = watch.lap();

    m_step = UpdateStep::Status;
    // Stays 0 on a tick that reads no status; the lap after blockFreeFollowers then starts at the
    // end of the barcode step.
    int states = 0;
    if (++m_statTickCount >= ticksPerStatus) {
        m_statTickCount = 0;
        dll::UpdateStat();
        states = watch.lap();
        profiled(ProfileSlot::FailedBoards, [this] { UpdateStatOLD(); });
    }
    // Outside the status condition on purpose: a follower whose test has ended is blocked at the
    // next tick, whether or not the status is due.
    blockFreeFollowers();
    const int boards = watch.lap();

    m_step = UpdateStep::Views;
    if (++m_viewTickCount >= ticksPerView) {
        m_viewTickCount = 0;
        m_window.refreshVisibleView();
    }
    const int views = watch.lap();
    // Kept in a variable because the lap taken for the report below moves the end of total().
    const int duration = watch.total(); // a start takes its time, and polls meanwhile

    m_step = UpdateStep::StartMessages;
    sendStartMessages();
    m_step = UpdateStep::End;
    if (duration <= longestUpdateMs)
        return;
    reportTimes(UpdateTooLong, duration);
    reportTimes(UpdateFirstSteps, housekeeping, barcode);
    // The lap taken here is the time of the start messages, which the duration leaves out. With 5
    // ms of housekeeping, 5 barcode, 120 states, 80 boards and 350 views, the duration is 560 and
    // this event carries 200, 350 and the start messages.
    reportTimes(UpdateLastSteps, states + boards, views, watch.lap());
    // The same code a second time, now with the sum of the event above split into its two parts:
    // 120 and 80 in that example.
    if (states + boards > 0)
        reportTimes(UpdateLastSteps, states, boards);
}

// The boards of all kinds share one series of numbers from 0, with the channel controllers first:
// with four controllers and one auxiliary board, the latter is number 4. The list is handed over
// even when it is empty, so the panel also learns that no board fails any longer.
void TimerBranches::UpdateStatOLD()
{
    const Settings &system = settings();
    const int boards = system.Channel_Controller_Boards + system.Auxiliary_Input_Boards
                       + system.Smart_Battery_Boards + system.SMB2_Boards + system.SMB3_Boards;
    std::vector<int> failed;
    for (int board = 0; board < boards; ++board) {
        if (dll::BoardStatusFailed(board))
            failed.push_back(board);
    }
    m_window.infoPanel().showFailedBoards(failed);
}

void TimerBranches::sendStartMessages()
{
    if (state().StartMsgPending)
        profiled(ProfileSlot::StartMessages, dll::NewSentStartMsg);
}

// The unit is a pass of CommTimer, so about a second. A setting of 0 switches the countdown off,
// since commSteps counts down from positive values only.
void TimerBranches::reloadIntermediateCountdown()
{
    m_intermediateCountdown = settings().IntermediateTimeout;
}

void TimerBranches::CommTimer()
{
    if (const auto error = trapped([this] { commSteps(); }))
        reportBranchError(error->number, Routine::CommTimer, m_step);
}

void TimerBranches::commSteps()
{
    const Profiled whole(ProfileSlot::CommTimer);
    m_step = CommStep::Fallback;
    // Acts once, on the step from 1 to 0. With a timeout of 3 the third pass leaves the tab, and
    // the counter then rests at 0 until it is reloaded.
    if (m_intermediateCountdown > 0 && --m_intermediateCountdown == 0)
        m_window.leaveIntermediateTab();
    m_step = CommStep::DataFiles;
    dll::ManageDataFiles();

    // Started after the data files, so their time counts neither in the shares nor in the total.
    Stopwatch watch;
    watchShell();
    const int watchdog = watch.lap();
    int shellLink = 0;
    profiled(ProfileSlot::ShellLink, [&] {
        serveShell();
        shellLink = watch.lap();
        m_step = CommStep::RequestFolder;
        // Has a trap of its own: an error in the request files ends this step, while the
        // auto-test, the rates and the chart still get their turn.
        if ((settings().FileRemCtrl || settings().SystemType == 1) && !m_window.isShuttingDown())
            trapped(ProcessRemoteCtrlFiles);
    });
    const int requestFolder = watch.lap();

    m_step = CommStep::AutoTest;
    if (settings().SystemType == 1 && settings().R340_Enabled && !m_window.isShuttingDown())
        profiled(ProfileSlot::AutoTest, [] { serveAutoTestCommands(AutoTestRequests::ofLibrary()); });
    const int autoTest = watch.lap();

    int rates = 0;
    profiled(ProfileSlot::Rates, [&] {
        // Must come before refreshRowsOnRequest, which clears the counters that the rates are
        // computed from.
        showRates();
        rates = watch.lap();
        noteResumedByOthers();
        refreshRowsOnRequest();
    });
    const int rows = watch.lap();

    m_step = CommStep::StripChart;
    profiled(ProfileSlot::StripChart, [this] { m_window.UpdateStripChart(); });
    const int chart = watch.lap();
    m_step = CommStep::End;
    if (watch.total() <= longestBranchMs)
        return;
    // The total travels with the chart's share, as the other six shares fill the two events that
    // follow.
    reportTimes(CommTooLong, watch.total(), chart);
    reportTimes(CommFirstSteps, watchdog, shellLink, requestFolder);
    reportTimes(CommLastSteps, autoTest, rates, rows);
}

// Stops the tests when the shell no longer responds. The event is logged only if some channel goes
// on, but the sweep and the message follow in either case.
void TimerBranches::watchShell()
{
    m_step = CommStep::ShellWatchdog;
    const Profiled watchdog(ProfileSlot::ShellWatchdog);
    if (!shellHasStalled())
        return;
    const auto channels = std::views::iota(0, channelCount());
    if (std::ranges::any_of(channels, goesOn)) // or it was just closed for the night
        reportEvent({.type = 0, .code = records::ShellStalled});
    stopSweep(emergencyRule);
    mainWindow().showStatus("Shell is not responding. Testing Shutdown");
}

// During a shutdown the partners' requests stay where they are, and are served if it is cancelled.
void TimerBranches::serveShell()
{
    m_step = CommStep::Publication;
    // Stands before the shutdown check, so the channels are still published while the program
    // shuts down.
    PublishAllChannels();
    m_step = CommStep::ShellFlags;
    if (!m_window.isShuttingDown()) {
        serveShellFlags({.updateCombined =
                             [this] {
                                 // An error while the combinations are read is thus logged under
                                 // its own step; afterwards the remaining flags count as
                                 // ShellFlags again.
                                 m_step = CommStep::Combined;
                                 UpdateCombined();
                                 m_step = CommStep::ShellFlags;
                             },
                         .hideWindows =
                             [this] {
                                 m_isHiddenByShell = true;
                                 m_window.hideStatus(true);
                                 m_window.setMinimized(true);
                             },
                         .showWindows =
                             [this] {
                                 m_isHiddenByShell = false;
                                 m_window.showStatusPage();
                                 m_window.setMinimized(false);
                             },
                         .shutDown = [this] { m_window.requestUnattendedShutdown(); },
                         .minimise = [this] { m_window.setMinimized(true); }});
    }
    // Comes after the flags, so that a hide or show request of this pass already decides which
    // mode applies.
    followWindowMode();
    m_step = CommStep::EngineShutdown;
    using enum records::EngineRequest;
    // One of the three bits is enough. They are not cleared here, so the window is asked again at
    // each pass while one stands.
    if (state().EngineRequests & (ShutDown | ShutDownAfterTooManyEvents | ShutDownAfterFatalError))
        m_window.requestUnattendedShutdown();
}

void TimerBranches::followWindowMode()
{
    m_step = CommStep::WindowModes;
    // Applied at each pass, not just on a change, and without `byRequest`, so the frame still
    // heeds a close request.
    if (settings().Special_GUI == records::ThermocoupleVerification) {
        m_window.setMinimized(true);
        m_window.hideStatus(false);
    }
    // Behind a power failure the tester would cover the shell, and take the scanned stops of its trays.
    const quint16 mode = m_isHiddenByShell ? minimizeBit | hideBit : state().WindowModeRequest;
    // Acts on a change only; otherwise the window would be forced back every second after the
    // operator had moved or restored it. The stored mode starts at 0, so a first mode of 0 does
    // nothing.
    if (std::exchange(m_lastWindowMode, mode) == mode)
        return;
    // The bits are independent: mode 1 minimizes the window and shows the status page, mode 2
    // hides the page and leaves the window up, mode 3 does both.
    m_window.setMinimized(mode & minimizeBit);
    if (mode & hideBit)
        m_window.hideStatus(true);
    else
        m_window.showStatusPage();
}

void TimerBranches::showRates()
{
    constexpr quint32 secondMs = 1000, shortestMs = 500, longestMs = 5000;
    m_step = CommStep::Rates;
    const quint32 now = platform::tick32();
    // Unsigned subtraction stays right when the 32-bit tick count wraps. The first pass measures
    // from 0, which mostly falls outside the limits below.
    const quint32 elapsed = now - std::exchange(m_commLastTick, now);
    // Scales a count to one second: 300 in 1200 ms gives 250. An interval below 500 or above 5000
    // ms is taken as one second, so 300 in 200 ms stays 300. The product is formed in 64 bits so
    // that it cannot overflow.
    const auto rateOf = [&](int counter) {
        return qint64(state().LinkCounters.Counts[counter]) * secondMs
               / (elapsed < shortestMs || elapsed > longestMs ? secondMs : elapsed);
    };
    m_window.infoPanel().showRates({.status = rateOf(1), .dataPoints = rateOf(0), .steps = rateOf(2)});
}

void TimerBranches::refreshRowsOnRequest()
{
    m_step = CommStep::RowRefresh;
    if (state().EngineRequests & records::PositionsStored) {
        UpdateMsGrd(allChannels);
        // Cleared after the rows are updated: if that throws, the bit stands and the next pass
        // tries again.
        state().EngineRequests &= ~records::PositionsStored;
    }
    m_step = CommStep::PerfBuffer;
    dll::UpdatePerfBuffer();
    // From here the counts start at zero for the next interval.
    state().LinkCounters = {};
}

void TimerBranches::HeartbeatTimer()
{
    Stopwatch watch;
    bool hasStalled = false;
    // Trapped apart from the other steps: if the check itself fails, hasStalled stays false and
    // the heartbeat goes on. While an EDA download is marked as started, inactivity does not count
    // as a stall.
    const auto checkActivity = [&] {
        const Profiled check(ProfileSlot::StallCheck);
        hasStalled = !dll::CheckActivity(heartbeatMs) && state().EdaDownloadStart < 1;
    };
    if (const auto error = trapped(checkActivity))
        reportBranchError(error->number, Routine::HeartbeatTimer, HeartbeatStep::StallCheck);

    const auto error = trapped([&] { heartbeatSteps(hasStalled); });
    if (!error) {
        if (const int duration = watch.lap(); duration > longestBranchMs)
            reportTimes(HeartbeatTooLong, duration);
        return;
    }
    reportBranchError(error->number, Routine::HeartbeatTimer, m_step);
    // The flag is reset by the callback given to postAlert. Until then further failures are logged
    // but raise no second alert.
    if (std::exchange(m_showsHeartbeatError, true)) // the next beat will most likely fail in the same way
        return;
    postAlert(QString("HeartbeatTimer error  %1; Error # ").arg(m_step) + error->text("; "),
              [this] { m_showsHeartbeatError = false; });
}

void TimerBranches::heartbeatSteps(bool hasStalled)
{
    const Profiled whole(ProfileSlot::HeartbeatTimer);
    m_step = HeartbeatStep::ShellFlush;
    // Wipes the message of the beat before, unless there is a stall; the disk watch below may then
    // put its own in place.
    mainWindow().showStatus(hasStalled ? "The software has been suspended!!!" : InfoPanel::noMessage);
    profiled(ProfileSlot::ShellFlush, FlushShellMem);
    profiled(ProfileSlot::DiskWatch, [this] {
        m_step = HeartbeatStep::DiskQuery;
        const auto space = platform::diskSpace(paths().TrevikPath);
        m_step = HeartbeatStep::DiskState;
        // Only the free bytes are passed on; if the query failed, its error goes through map
        // unchanged and judge deals with it.
        m_diskWatch.judge(space.map([](const platform::DiskSpace &disk) { return disk.available; }));
    });
    m_step = HeartbeatStep::Chambers;
    // Read after the disk steps and before the chambers, so that it holds the latest warning of
    // this beat, to be put back if one stands.
    const QString warning = m_window.infoPanel().message();
    profiled(ProfileSlot::Chambers, dll::ProcessEVChamber);
    if (warning != InfoPanel::noMessage) // for what chambers wait would hide it for days
        mainWindow().showStatus(warning);
    m_step = HeartbeatStep::End;
}

} // namespace frontend
