/*
 * Runs the alarm for a mains failure: it suspends the tests and resumes those that may go on when
 * the power is back. CheckPowerFailFlag takes the state from Idle to Delaying and starts a
 * one-second timer. Failing ticks count down first the delay, then the restart time, which leads
 * to Suspended and ShutDown; ten good ticks in a row end the alarm. endAlarm returns to Idle and
 * starts a second timer, which resumes the tests through the Suspension. PFState is shared by all
 * these steps, so the point at which each one changes it matters.
 */
#include "engine/watchdogs/powerfail/powerfail.h"

#include "engine/api/base.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/polling.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/channel/resume.h"
#include "engine/watchdogs/events.h"
#include "engine/watchdogs/powerfail/suspension.h"
#include "engine/watchdogs/powerfail/window.h"
#include "records/devices/chambermode.h"
#include "records/position.h"
#include "records/sysevent.h"
#include "widgets/windows/windowslot.h"

#include <QTimer>

#include <ranges>

namespace engine::watchdogs {
namespace {

using namespace std::chrono_literals;
using base::settings;
using base::shared;
using enum PowerState;

enum Place { AlarmPlace = 1160, ResumePlace = 1300, TickPlace = 1400 };
enum Event {
    ProgramEndedEvent = 29,
    PowerFailedEvent = 65,
    PowerRestoredEvent = 66,
    AllResumedEvent = 74,
    AllSuspendedEvent = 75,
    ShutDownEvent = records::PowerAwayTooLong,
};

constexpr int ticksToTrustPower = 10;
constexpr quint16 hideMainWindows = 3;

struct PowerFail {
    PowerFail()
    {
        timer.callOnTimeout(powerFailTick);
        resumeTimer.callOnTimeout(powerResumeTick);
    }

    int PowerFailBoard = 0;
    PowerState PFState = Idle;
    int DelayCD = 0;
    int RestartCD = 0;
    int PowerRestoredCount = 0;
    platform::DateTime ShutDownTime = 0;
    link::SetUpTime setUpTime;
    Suspension suspension;

    QTimer timer, resumeTimer;
    TickGuard tickGuard{TickPlace}, resumeGuard{ResumePlace};
    PowerFailView view;
    widgets::WindowSlot window;
};

constinit UnitOf<PowerFail> state;

void report(Event event, int type = EventType::Fatal)
{
    base::ReportSysEvent({.SysEventType = type, .SysEventID = event, .Brd = state->PowerFailBoard});
}

void storePositions()
{
    StorePosXX(-1);
    *shared().engineRequests |= records::PositionsStored;
}

void exitProgram()
{
    report(ProgramEndedEvent, EventType::Normal);
    *shared().engineRequests |= records::ShutDown;
}

void showWindow()
{
    *shared().windowRequest = hideMainWindows;
    // Called on each failing tick: a window in view is left alone, while one that was closed or
    // minimized is replaced.
    if (const QWidget *shown = state->window.window(); shown && !shown->isMinimized())
        return;
    state->window.close();
    state->window.open(
        [] {
            auto *window = new TPowerFailForm(exitProgram);
            window->display(state->view);
            QObject::connect(window, &QDialog::finished, [] { *shared().windowRequest = 0; });
            return window;
        },
        Qt::NonModal);
}

// Without a restart time somebody looks first at what was reset within the delay.
void markRunning()
{
    if (state->RestartCD > 0)
        state->suspension.markRunning();
}

void leaveResetToOperator()
{
    // RestartCD is also 0 once the limit has run down, so this applies after a long outage as well
    // as without a restart time.
    if (state->RestartCD == 0 && !start::areTestsRestarted())
        state->suspension.leaveResetToOperator();
}

void SuspendAllChannels()
{
    state->suspension.markRunning(); // once all stand, no restart behind a reset is due
    // Set before the sweep, so awaitsPower already holds while the channels are being suspended.
    state->PFState = Suspended;
    state->PowerRestoredCount = 0;
    state->suspension.suspendRunning(true);
    storePositions();
    report(AllSuspendedEvent);
}

// What was starting or waiting at the first sweep would run on through the outage.
void suspendLateStarters()
{
    if (state->suspension.suspendRunning(state->PFState == Suspended))
        storePositions();
}

void shutDown()
{
    // Good ticks may repeat this call, so only the first one suspends late starters and reports.
    // PFState is already ShutDown by then, which makes suspendLateStarters pass false instead of
    // true.
    const bool isNew = std::exchange(state->PFState, ShutDown) != ShutDown;
    if (isNew)
        suspendLateStarters();
    state->suspension.forget();
    if (settings().Environmental_Chamber == records::ChambersWithPowerFailTemperature)
        neighbours::devices().SetChmbrPfTemp();
    state->ShutDownTime = platform::now();
    if (isNew)
        report(ShutDownEvent);
}

void describeShutDown()
{
    state->view.stateLine =
        "System shutdown at " + platform::dateTimeText(state->ShutDownTime) + " due to Power Failure";
    state->view.limitLine = "System is shutdown Manual restart only!";
}

void tellOfTestsLeftBehind(const std::set<int> &channels)
{
    QStringList numbers;
    for (const int channel : channels)
        numbers << QString::number(base::shownNumber(channel));
    const QString advice = base::arePlacesKnown() ? "See to their boards, then resume them."
                                                  : "Ext.CFG could not be read when the program started, and "
                                                    "they may have each other's cells. Each "
                                                    "test waits for its resume.";
    const QString sentence = QString("The power is back, but these channels were not resumed: %1. %2")
                                 .arg(numbers.join(", "), advice);
    base::reportFailure(ResumePlace, sentence);
    base::ShowSafeMessage(sentence);
}

void whileFailing()
{
    PowerFailView &view = state->view;
    if (state->PFState != Delaying)
        suspendLateStarters();

    if (state->PFState == Delaying) {
        markRunning(); // some may have begun since
        // A delay of 3 shows 2, 1 and 0 on the first three failing ticks, and the fourth suspends.
        // Good ticks in between neither count it down nor refill it.
        state->DelayCD > 0 ? void(--state->DelayCD) : SuspendAllChannels();
        view.stateLine = QString("Time before suspend: %1 seconds").arg(state->DelayCD);
        view.limitLine.clear();
    } else if (state->PFState == Suspended) {
        // The board that senses the mains may itself wait for its firmware, and tells nothing new until then.
        if (!state->setUpTime.isNow())
            state->RestartCD > 0 ? void(--state->RestartCD) : shutDown();
        view.stateLine = "Channel suspended";
        // RestartCD is in seconds and the date in days: 21600 / 86400 = 0.25, which is six hours
        // from now. As the count falls with each second the time shown stays about the same, but
        // it moves on while setUpTime holds the count.
        view.limitLine =
            "Restart time limit: " + platform::dateTimeText(platform::now() + state->RestartCD / 86400.0);
    } else {
        describeShutDown();
    }

    view.offersExit = *shared().downloadBoard < 0;
    if (!view.offersExit)
        view.stateLine = QString("Downloading board no. %1").arg(*shared().downloadBoard + 1);
    showWindow();
}

void tellOfInterruptedTests()
{
    // The channels themselves are asked, since shutDown has already made the suspension forget.
    if (std::ranges::any_of(std::views::iota(0, base::channelCount()), link::standsForPowerFailure))
        base::ShowSafeMessage(
            "The power was away too long. The interrupted tests wait until they are resumed.");
}

// Also reached from Delaying, when the power returns for long enough before the delay is over.
void endAlarm()
{
    state->timer.stop();
    state->window.close();
    *shared().windowRequest = 0;
    report(PowerRestoredEvent);
    // From Idle on, a new failure can start another alarm, which stops the resume timer again.
    if (std::exchange(state->PFState, Idle) == ShutDown)
        tellOfInterruptedTests();
    state->suspension.beginResume();
    state->resumeTimer.start(200ms);
}

void whileRestored()
{
    // The first good tick shows 9, the ninth shows 1, and the tenth ends the alarm. A failing tick
    // starts the count anew.
    if (state->PowerRestoredCount >= ticksToTrustPower)
        return endAlarm();
    // While restart time is left, or the delay hasn't ended in a suspension, the alarm just waits
    // for the power to prove steady. Otherwise it becomes a shutdown, even though the power is
    // back.
    if (state->RestartCD != 0 || state->PFState == Delaying) {
        state->view.stateLine = QString("Power restored - system recovering %1")
                                    .arg(ticksToTrustPower - state->PowerRestoredCount);
        state->view.offersExit = false;
        return;
    }
    // Done on every tick: only now can the chambers take their set point.
    shutDown();
    describeShutDown();
}

void tick()
{
    if (state->PFState == Idle)
        return;
    const bool failing = hasPowerFailed();
    state->view.presentTime = "Present Time: " + platform::dateTimeText(platform::now());
    // Done before the state is handled, so the tick that ends the alarm has already passed false
    // to the devices.
    neighbours::devices().setPowerFailActive(failing);
    state->PowerRestoredCount = failing ? 0 : state->PowerRestoredCount + 1;
    leaveResetToOperator();
    failing ? whileFailing() : whileRestored();
    if (auto *window = state->window.window<TPowerFailForm>())
        window->display(state->view);
}

} // namespace

Unit &powerFailUnit()
{
    return state;
}

PowerState PFState()
{
    return state->PFState;
}

// False while Delaying, when the channels haven't been swept yet. Once it is true, the resumes
// still due after a firmware download are dropped.
bool awaitsPower()
{
    return state->PFState == Suspended || state->PFState == ShutDown;
}

bool isResumeDueAfterPowerFailure(int channel)
{
    return state->suspension.willResume(channel);
}

bool suspendAllForPowerFailure()
{
    // Cuts a running delay short. Suspended and ShutDown also give true, but without another
    // sweep.
    if (state->PFState == Delaying)
        SuspendAllChannels();
    return state->PFState != Idle;
}

bool suspendForPowerFailure(int channel)
{
    if (state->PFState == Idle || shared().positions[channel].Stat != records::ChannelState::Active)
        return false;
    // The flag follows the same rule as in suspendLateStarters: it is false once the alarm has
    // become a shutdown.
    state->suspension.suspendTest(channel, state->PFState != ShutDown);
    base::storePosition(channel);
    return true;
}

void CheckPowerFailFlag(int channel)
{
    // Further flags during an alarm are dropped; otherwise each would refill the countdowns and
    // the suspension might never come.
    if (state->PFState != Idle)
        return;
    base::guarded(AlarmPlace, [&] {
        state->resumeTimer.stop(); // what is left of an earlier failure follows this one
        state->PFState = Delaying;
        state->timer.start(1s);
        state->PowerFailBoard = link::boardNumberOf(channel);
        // A delay of 0 suspends all channels further down in this call, without waiting for a
        // tick. A negative restart time counts as 0.
        state->DelayCD = settings().Power_Fail_Shutdown_Delay;
        state->RestartCD = std::max<int>(0, settings().Power_Fail_Restart_Time);
        state->PowerRestoredCount = 0;
        state->setUpTime = {};
        state->view = {.presentTime = "Present Time: " + platform::dateTimeText(platform::now())};
        if (state->DelayCD == 0)
            stopCellsAhead();
        report(PowerFailedEvent);
        state->suspension.takeOverStopped();
        state->DelayCD == 0 ? SuspendAllChannels() : markRunning();
        // The window is shown later: the first one of a program takes a while, and this is the middle of a
        // poll.
        *shared().windowRequest = hideMainWindows;
        // The timer serves as context object, so the pending call lapses if the state is destroyed
        // first.
        QTimer::singleShot(0, &state->timer, showWindow);
    });
}

void powerFailTick()
{
    state->tickGuard.run(tick);
}

void powerResumeTick()
{
    state->resumeGuard.run([] {
        if (!state->resumeTimer.isActive() || link::isPolling()) // its loads keep the boards polled
            return;
        leaveResetToOperator();
        const bool moreToCome = state->suspension.resumeNext();
        storePositions();
        // The boards are polled during a load, so a new failure may have stopped the timer in the
        // meantime. The outcome is then not taken here, and no summary is given in the middle of
        // the new alarm.
        if (moreToCome || !state->resumeTimer.isActive())
            return;
        state->resumeTimer.stop();
        const Suspension::Outcome outcome = state->suspension.takeOutcome();
        // Channels left behind are told of in place of the event that all were resumed, and if
        // nothing was resumed or left there is no report.
        if (!outcome.leftBehind.empty())
            tellOfTestsLeftBehind(outcome.leftBehind);
        else if (outcome.hasResumed)
            report(AllResumedEvent);
    });
}

} // namespace engine::watchdogs
