#include "engine/link/supervision/strays.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/wire/boardtable.h"
#include "records/position.h"

namespace engine::link {
namespace {

using enum records::ChannelState;

constexpr int channelSuspendedEvent = 2;

void tell(int channel, const char *sentence)
{
    base::ReportSysEvent({.SysEventType = base::EventType::Operation,
                          .SysEventID = channelSuspendedEvent,
                          .Brd = boardNumberOf(channel),
                          .Chan = channel});
    base::ShowSafeMessage(QString(sentence).arg(base::shownNumber(channel)));
}

bool isOutOfReach(records::ChannelState state)
{
    return isOneOf(state, NoController, NotApplicable);
}

// A follower runs with the channel that it is combined with.
bool needsNoTest(int channel)
{
    return isOneOf(base::stateOf(channel), RemoteMaintenance, Blocked) || base::isUnderMaintenance(channel);
}

} // namespace

void stopStray(int channel, Mode mode)
{
    const records::ChannelState state = base::stateOf(channel);
    if (!runs(mode) || isOutOfReach(state) || wasOrderedToRun(channel) || isStopPending(channel))
        return;
    if (state == PowerFail) {
        stopChannel(channel, Until::NextStart);
        tell(channel, "Channel %1 went on through a power failure. It is being stopped.");
    } else if (base::shared().positions[channel].HdrPtr == 0 && !needsNoTest(channel)) {
        terminateTest(channel, Afterwards::Unchanged);
        tell(channel, "Channel %1 was being driven without a test. It is being stopped.");
    }
}

} // namespace engine::link
