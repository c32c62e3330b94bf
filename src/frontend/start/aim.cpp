/*
 * Records what the operator aimed at when he chose a command, and holds it against the present
 * before the command runs. aimAt takes the picture from the state, changeSince takes a new one and
 * names the first difference that matters, and requireUnchanged turns that into an alert.
 * confirmStartOf compares the channels to start, and asks instead of refusing unless none would
 * start.
 */
#include "frontend/start/aim.h"

#include "frontend/start/rules/startrights.h"
#include "frontend/startup/engine/channelcommands.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/status.h"

namespace frontend {
namespace {

bool stands(int channel)
{
    using enum ChannelState;
    return platform::isOneOf(stateOf(channel), Suspended, Problem, ShutDown, PowerFail);
}

bool isBeingSuspended(int channel)
{
    // Both flags must be pending; one alone doesn't count, nor do both once the channel stands.
    constexpr records::u8 flags = records::mustStandFlag | records::suspendedAloneFlag;
    return !stands(channel) && (state().positions[channel].PendingFlags & flags) == flags;
}

} // namespace

// Whoever outlines a suspended channel behind selecting others means that one.
Aim aimAt(int channel, Aim::From from)
{
    // Test, procedure and step come from the driving channel, while `channel` and `toStart` keep
    // to the one asked for or to the selection.
    const int driving = drivingChannel(channel);
    const records::VBchInfoType &status = state().status[driving];
    const bool isSelection = from == Aim::From::Overview && stateOf(channel) != ChannelState::Suspended;
    return {.channel = channel,
            .from = from,
            .test = platform::trimmedText(state().positions[driving].DataFileName),
            .procedure = platform::trimmedText(state().positions[driving].ProcName),
            .stood = stands(driving),
            .isBeingSuspended = isBeingSuspended(driving),
            .step = status.Step,
            .loops = std::to_array(status.loopcount),
            .toStart = isSelection ? start::selectedChannels() : std::set{channel}};
}

QString changeSince(const Aim &aim, Needed needed)
{
    const Aim now = aimAt(aim.channel);
    const QString channel = QString("Channel %1 ").arg(shownNumber(aim.channel));
    if (now.test != aim.test)
        return channel + "has another test now, or none.";
    // Only a stop that came after the choice counts; a command chosen while the test stood isn't
    // refused for that.
    if (needed >= Needed::NotStopped && now.stood && !aim.stood)
        return channel + "has been suspended since.";
    if (needed >= Needed::SameProcedure && now.procedure != aim.procedure)
        return QString("The test is in \"%1\" now.").arg(now.procedure);
    // The step counts from 0: 4 is told as step 5.
    if (needed >= Needed::SameStep && now.step != aim.step)
        return channel + QString("has gone on to step %1 meanwhile.").arg(now.step + 1);
    // The step is the same here, so other loop counts mean that the test has come round to it
    // again.
    if (needed >= Needed::SameStep && now.loops != aim.loops)
        return channel + QString("has begun step %1 anew meanwhile.").arg(now.step + 1);
    return {};
}

bool requireUnchanged(const Aim &aim, Needed needed)
{
    const QString change = changeSince(aim, needed);
    if (!change.isEmpty())
        alert(change + " The command was not carried out.");
    return change.isEmpty();
}

bool confirmStartOf(const std::set<int> &channels, const Aim &aim, bool offersSuspended)
{
    // The same channels need no question, and neither do two empty sets.
    if (channels == aim.toStart)
        return true;
    const QString chosen = start::namesOf(aim.toStart), now = start::namesOf(channels);
    const QString suspended = "tick \"Start suspended channel\"";
    const QString selection = "select the right channels on the tab \"Normal\"";
    // Nothing is left to confirm, so this only tells what to do.
    if (channels.empty()) {
        alert("Nothing would start now. To start " + chosen + ", " + (offersSuspended ? suspended : selection)
              + '.');
        return false;
    }
    return platform::confirmCarefully(
        QString(
            "\"Start test\" was chosen for %1, but %2 would start now.\r\nStart %2? If not, choose \"No\", "
            "and %3.")
            .arg(chosen, now, offersSuspended ? suspended : selection));
}

} // namespace frontend
