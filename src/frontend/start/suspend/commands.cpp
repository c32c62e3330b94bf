#include "frontend/start/suspend/commands.h"

#include "frontend/maintenance/users/rights.h"
#include "frontend/start/dialogs.h"
#include "frontend/startup/engine/channelcommands.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/channelcells.h"
#include "frontend/startup/state/state.h"
#include "platform/oneof.h"
#include "platform/uithread.h"

#include <QScopedValueRollback>

namespace frontend {

void suspendChannel(int channel)
{
    if (stateOf(channel) == ChannelState::EDA)
        dll::SuspendFRAStep(channel);
    else
        dll::ChStopDLL(channel, records::wordTrue, 0);
    reportSuspended(channel);
}

} // namespace frontend

namespace frontend::start {
namespace {

using enum ChannelState;

constexpr Right right = Right::SuspendResumeReset;
constexpr int maxResumedAtOnce = 48;
constexpr records::u8 pausedCode = 17; // RF2

std::optional<ChannelRange> lastRange;

bool isResumable(int channel)
{
    return platform::isOneOf(stateOf(channel), Suspended, Problem, ShutDown, EDA);
}

int pausedChannels()
{
    int count = 0;
    for (int channel = 0; channel < channelCount(); ++channel)
        count += stateOf(channel) == Suspended && state().status[channel].RF2 == pausedCode;
    return count;
}

} // namespace

void suspendSelected(int channel)
{
    if (IsAllowed(right, channel))
        suspendChannel(channel);
}

void suspendRange()
{
    const std::optional<ChannelRange> range = lastRange = AskChannelRange();
    if (!range)
        return alert("The range must be a valid channel number.Channel  0 was entered");
    RightsOfCommand rights(right);
    for (int channel = range->first; channel <= range->last; ++channel) {
        if (goesOn(channel) && rights.IsAllowed(channel))
            suspendChannel(channel);
        platform::processPendingEvents();
    }
}

void suspendAll()
{
    RightsOfCommand rights(right);
    for (int channel = 0; channel < channelCount(); ++channel) {
        if (rights.IsAllowed(channel))
            suspendChannel(channel);
        pollMeanwhile();
    }
}

std::optional<ChannelRange> suspendedRange()
{
    return lastRange;
}

void resumeSelected(int channel)
{
    if (IsAllowed(right, channel) && stateOf(channel) != SMBRefresh)
        ResumeChannel(channel);
}

void resumeRange(const ChannelRange &range)
{
    if (lastRange == range)
        lastRange.reset();
    const QScopedValueRollback together(state().BatchResume, true);
    RightsOfCommand rights(right);
    for (int channel = range.first; channel <= range.last; ++channel) {
        if (isResumable(channel) && rights.IsAllowed(channel))
            ResumeChannel(channel);
    }
}

void resumeAll()
{
    if (pausedChannels() > maxResumedAtOnce
        && !confirmCommand(
            "Max 48 paused channels can be resumed simultaneously. Resume the first 48 paused channels?"))
        return;
    const QScopedValueRollback together(state().BatchResume, true);
    RightsOfCommand rights(right);
    int found = 0;
    for (int channel = 0; channel < channelCount(); ++channel) {
        if (isResumable(channel) && rights.IsAllowed(channel) && ++found <= maxResumedAtOnce)
            ResumeChannel(channel);
    }
    lastRange.reset();
    if (found > maxResumedAtOnce)
        postAlert(QString("Channels that are still suspended: %1. Only 48 are resumed at a time. Choose "
                          "\"All Suspended or Shutdown\" again as soon as these run.")
                      .arg(found - maxResumedAtOnce));
}

void resumeAfterPowerFailure(int channel)
{
    if (IsAllowed(right, channel)
        && confirmCommand("This Channel has been SHUTDOWN due to POWER FAIL! Continue?")
        && stateOf(channel) == PowerFail)
        ResumeChannel(channel);
}

void resumeAllAfterPowerFailure()
{
    if (!confirmCommand("These Channels have been SHUTDOWN due to POWER FAIL! Continue?"))
        return;
    const QScopedValueRollback together(state().BatchResume, true);
    RightsOfCommand rights(right);
    for (int channel = 0; channel < channelCount(); ++channel) {
        if (stateOf(channel) == PowerFail && rights.IsAllowed(channel)) {
            changeState(channel, Suspended);
            ResumeChannel(channel);
        }
    }
}

} // namespace frontend::start
