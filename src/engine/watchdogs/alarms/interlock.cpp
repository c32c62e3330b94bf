/*
 * Shows a single alarm window and carries out the operator's answer to it. Alarm text and
 * countdown are kept in the unit's state, and the window is only a view of them. Acknowledging
 * closes the window and leaves the channels as they are, while shutting down goes through the
 * channels one after another, suspends those with something to lose and then sets the engine's
 * shutdown request.
 */
#include "engine/watchdogs/alarms/interlock.h"

#include "engine/api/start.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/doors.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/vocabulary.h"
#include "engine/watchdogs/alarms/windows.h"
#include "engine/watchdogs/events.h"
#include "widgets/windows/windowslot.h"

namespace engine::watchdogs {
namespace {

using enum records::ChannelState;

constexpr int shutDownPlace = 881;
constexpr double pauseBetweenStops = 0.01;

struct Interlock {
    bool unacknowledged = false;
    QString alarm;
    QString countdown;
    TickGuard shutDownGuard{shutDownPlace};
    widgets::WindowSlot window;
};

constinit UnitOf<Interlock> state;

void shutDown(int channel)
{
    // Read once, before anything is published, since the steps below depend on what the channel
    // was doing before the shutdown.
    const records::ChannelState stat = base::stateOf(channel);
    if (!link::isOneOf(stat, Active, EDA) && !link::runsOrWillRun(channel)
        && !link::isDrivenRemotely(channel))
        return;
    if (link::isOneOf(stat, Active, Waiting)) // the others have yet to be loaded
        base::publishState(channel, ShutDown, base::Stored::Later);
    link::suspendTest(channel);
    if (stat == EDA)
        return base::frontEnd().UpdateMsGrd(channel);
    reportSuspended(channel);
    link::WaitWithDoEvents(pauseBetweenStops);
    base::publishPosition(channel);
}

} // namespace

Unit &interlockUnit()
{
    return state;
}

void raiseAlarm(const QString &text)
{
    // While an alarm is unacknowledged the next one goes below it: "Door" and then " Smoke " give
    // two lines. After an answer the old text is replaced.
    state->alarm = std::exchange(state->unacknowledged, true) ? state->alarm + u'\n' + text.trimmed() : text;
    state->window.open(
        [] {
            auto *window = new TDLockForm(acknowledgeAlarm, shutDownAfterAlarm);
            // Closing the window in another way counts as an answer too, or the next alarm would
            // be added to a text already seen.
            QObject::connect(window, &QDialog::finished, [] { state->unacknowledged = false; });
            return window;
        },
        Qt::NonModal);
    // Done for a new window and an open one alike, so a countdown that came before the window
    // isn't lost.
    if (auto *window = state->window.window<TDLockForm>()) {
        window->showAlarm(state->alarm);
        window->showCountdown(state->countdown);
    }
}

bool isAlarmUnacknowledged()
{
    return state->unacknowledged;
}

void showDoorCountdown(const QString &text)
{
    state->countdown = text;
    if (auto *window = state->window.window<TDLockForm>())
        window->showCountdown(text);
}

void acknowledgeAlarm()
{
    link::doors().seconds = 0;
    state->unacknowledged = false;
    state->window.close();
}

void shutDownAfterAlarm()
{
    state->shutDownGuard.run([] {
        for (int channel = 0; channel < base::channelCount(); ++channel)
            shutDown(channel);
        *base::shared().engineRequests |= records::ShutDown;
    });
}

} // namespace engine::watchdogs
