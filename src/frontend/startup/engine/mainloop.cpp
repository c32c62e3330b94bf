/*
 * Shares the UI thread between polling the boards and serving the windows. runMainLoop makes pass
 * after pass, events first if input waits, then a poll. The engine's timer enters through
 * RunMainTimer, which polls only while the loop is inside its event processing, and then runs the
 * periodic window branches. These paths, and the poll amid a long command, end in
 * PollTesterGuarded, which flags in the shared MainLoopState keep from nesting. enterMainLoop must
 * come first, since it sets the schedule.
 */
#include "frontend/startup/engine/mainloop.h"

#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/state/mainwindow.h"
#include "platform/messages.h"
#include "platform/time/clock.h"
#include "platform/uithread.h"
#include "widgets/program.h"

#include <QCoreApplication>
#include <QScopedValueRollback>
#include <QThread>

namespace frontend {
namespace {

constexpr qint64 updateIntervalMs = 100;
constexpr qint64 commIntervalMs = 1000;
constexpr qint64 heartbeatIntervalMs = 10'000;
constexpr qint64 overduePollMs = 50;
constexpr int busyTicksPerPoll = 5;
constexpr qint64 longestEventsOnlyMs = 5;
constexpr qint64 longestWorkOnlyMs = 20;
constexpr int mainLoopPlace = 1;

enum ProfilingSlot { LoopPass, EventPass, LoopPoll, TimerPass, TimerPoll };
enum PollKind { FromLoop = 1, FromIdleTimer, FromBusyTimer, BetweenEvents, AmidCommand };

void PollTesterGuarded(PollKind kind)
{
    MainLoopState &loop = mainLoop();
    // A poll can let events run that ask for another one. The inner request is dropped, not
    // queued.
    if (loop.PollBusy || loop.shuttingDown)
        return;
    const QScopedValueRollback busy(loop.PollBusy, true);
    const qint64 start = dll::GetTickCountCurrency();
    dll::MainPollTester(kind);
    loop.LastPollTick = dll::GetTickCountCurrency();
    // pollMeanwhile reads this to space its polls. If MainPollTester throws, both values keep the
    // state of the poll before.
    loop.lastPollTook = loop.LastPollTick - start;
}

void pollForTheLoop()
{
    const Profiled profiled(TimerPoll);
    MainLoopState &loop = mainLoop();
    if (!platform::isInputWaiting()) {
        PollTesterGuarded(FromIdleTimer);
        // The order of the conditions matters: a tick counts only if the last poll is more than 50
        // ms old. With input waiting, the first four such ticks pass and the fifth polls.
        loop.BusyTicks = 0;
    } else if (dll::GetTickCountCurrency() - loop.LastPollTick > overduePollMs
               && ++loop.BusyTicks >= busyTicksPerPoll) {
        PollTesterGuarded(FromBusyTimer);
        loop.BusyTicks = 0;
    }
}

// A late branch runs once, and is due again one interval later.
void runBranches()
{
    MainLoopState &loop = mainLoop();
    const qint64 now = dll::GetTickCountCurrency();
    // Counts the next turn from now, not from the missed time. A branch due at 1000 that gets its
    // turn at 1730 runs once, and its next time is 1830 for an interval of 100.
    const auto isDue = [&](qint64 &next, qint64 interval) {
        const bool due = now > next && !loop.ended;
        if (due)
            next = now + interval;
        return due;
    };

    // The branches are nested: the 1000 ms one is looked at only in a pass where the 100 ms one
    // was due, and the heartbeat only where both were.
    if (!isDue(loop.NextUpdateTick, updateIntervalMs))
        return;
    if (loop.UpdateTimerEnabled)
        mainWindow().UpdateTimerVB();
    if (!isDue(loop.NextCommTick, commIntervalMs))
        return;
    if (loop.CommTimerEnabled)
        mainWindow().CommTimer();
    // isDue stands first so that the schedule moves on even while the timer is disabled. Otherwise
    // it would fire at once when enabled.
    if (isDue(loop.NextHeartbeatTick, heartbeatIntervalMs) && loop.HeartbeatTimerEnabled)
        mainWindow().HeartbeatTimer();
}

void pollBetweenEvents()
{
    if (dll::GetTickCountCurrency() - mainLoop().LastPollTick >= longestEventsOnlyMs)
        guarded(mainLoopPlace, [] { PollTesterGuarded(BetweenEvents); });
}

void processEvents()
{
    const Profiled profiled(EventPass);
    // Tells RunMainTimer to poll in the loop's place while a handler keeps this from returning.
    const QScopedValueRollback inside(mainLoop().InDoEvents, true);
    widgets::processEvents(pollBetweenEvents);
    // Objects given to deleteLater are freed here, as this loop is not Qt's own.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

// Events come first, but a stream of them doesn't keep the boards waiting.
void onePass()
{
    const Profiled pass(LoopPass);
    if (platform::isInputWaiting()) {
        processEvents();
        // The events may have polled in between, and then the boards can wait. If the last poll is
        // 5 ms old or more, this pass still polls.
        if (dll::GetTickCountCurrency() - mainLoop().LastPollTick < longestEventsOnlyMs || mainLoop().ended)
            return;
    }
    const Profiled poll(LoopPoll);
    PollTesterGuarded(FromLoop);
}

} // namespace

MainLoopState &mainLoop()
{
    static MainLoopState instance;
    return instance;
}

void enterMainLoop()
{
    const qint64 now = dll::GetTickCountCurrency();
    // Replaces the whole state, so flags left from an earlier run, such as `ended`, are cleared as
    // well.
    mainLoop() = {.UpdateTimerEnabled = true,
                  .CommTimerEnabled = true,
                  .HeartbeatTimerEnabled = true,
                  .NextUpdateTick = now + updateIntervalMs,
                  .NextCommTick = now + commIntervalMs,
                  .NextHeartbeatTick = now + heartbeatIntervalMs,
                  .LastPollTick = now};
    platform::setWhileAsking([] { quietly([] { PollTesterGuarded(FromIdleTimer); }); });
    dll::MainTimerEnabled(records::wordTrue);
}

void runMainLoop(const std::function<bool()> &done)
{
    while (!mainLoop().ended && !done()) {
        // With nothing to poll it is the engine that rests, until a board is due or an event comes.
        if (!guarded(mainLoopPlace, onePass) || mainLoop().shuttingDown)
            platform::sleepMs(1);
    }
}

void stopPolling()
{
    mainLoop().shuttingDown = true;
    mainLoop().InDoEvents = false;
    mainLoop().UpdateTimerEnabled = false;
    platform::setWhileAsking({});
}

void endProgram()
{
    stopPolling();
    mainLoop().ended = true;
    dll::MainTimerEnabled(0);
    // exit() serves the event loops running on this thread. Without one, runMainLoop sees `ended`
    // by itself.
    if (QThread::currentThread()->loopLevel() > 0)
        QCoreApplication::exit();
}

void RunMainTimer()
{
    // Events processed further down can bring the timer back here. That call is dropped, and isDue
    // catches up later.
    if (mainLoop().TimerBusy)
        return;
    const QScopedValueRollback busy(mainLoop().TimerBusy, true);
    const Profiled profiled(TimerPass);
    quietly([] {
        if (mainLoop().InDoEvents)
            pollForTheLoop();
        runBranches();
    });
}

void DoEventsVB()
{
    const QScopedValueRollback waits(mainLoop().engineWaits, true);
    platform::processEventsButInput();
}

void pollMeanwhile()
{
    // A poll may rest for 20 ms, which a command over 512 channels can't afford for each of them. It takes a
    // second while many boards are falling silent, and leaves the command half of the time.
    const MainLoopState &loop = mainLoop();
    // Example: after a poll that took 5 ms the next comes 20 ms later, after one of 300 ms it
    // comes 300 ms later.
    if (dll::GetTickCountCurrency() - loop.LastPollTick >= std::max(longestWorkOnlyMs, loop.lastPollTook))
        PollTesterGuarded(AmidCommand);
}

void DelaySeconds(double seconds)
{
    const qint64 end = platform::counterUs() + qint64(seconds * 1e6);
    while (platform::counterUs() < end) {
        platform::processPendingEvents();
        platform::sleepMs(1);
    }
}

} // namespace frontend
