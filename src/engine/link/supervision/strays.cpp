/*
 * Stops channels that are running although the engine has no reason for it, and tells the
 * operator. stopStray judges one channel by its mode and state, orders the stop and puts the
 * channel's number into one of two sets. tellOfStrays later turns each set into a single message
 * and empties it. It has to be called again and again, because it holds the messages back while
 * new channels are still being added.
 */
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
#include "platform/texts/namedbynumber.h"
#include "records/position.h"

#include <set>

namespace engine::link {
namespace {

using enum records::ChannelState;

constexpr int channelSuspendedEvent = 2;

// Stopped, but not told yet; as the operator counts them.
struct Strays {
    // Sets keep the numbers sorted and free of duplicates, so a channel noted twice is named once.
    std::set<qint64> throughOutage, withoutTest;
    bool areGrowing = false;
};

constinit UnitOf<Strays> strays;

void note(int channel, std::set<qint64> &channels)
{
    base::ReportSysEvent({.SysEventType = base::EventType::Operation,
                          .SysEventID = channelSuspendedEvent,
                          .Brd = boardNumberOf(channel),
                          .Chan = channel});
    // Only a number that is new to the set counts as growth. A channel noted again still gets its
    // event, but doesn't delay the message.
    strays->areGrowing |= channels.insert(base::shownNumber(channel)).second;
}

void tell(std::set<qint64> &channels, const char *ofOne, const char *ofSeveral)
{
    if (!channels.empty())
        base::ShowSafeMessage(
            QString(channels.size() == 1 ? ofOne : ofSeveral)
                .arg(platform::namedByNumber("Channel", {channels.begin(), channels.end()})));
    channels.clear();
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

Unit &straysUnit()
{
    return strays;
}

void stopStray(int channel, Mode mode)
{
    const records::ChannelState state = base::stateOf(channel);
    // A stop that is still pending ends the matter here, so that the channel isn't stopped and
    // reported afresh while the order is on its way.
    if (!runs(mode) || isOutOfReach(state) || wasOrderedToRun(channel) || isStopPending(channel))
        return;
    // A channel in PowerFail is dealt with here whether it has a test or not, and is stopped until
    // the next start. In other states only a channel without a test, with HdrPtr 0, is a stray.
    if (state == PowerFail) {
        stopChannel(channel, Until::NextStart);
        note(channel, strays->throughOutage);
    } else if (base::shared().positions[channel].HdrPtr == 0 && !needsNoTest(channel)) {
        terminateTest(channel, Afterwards::Unchanged);
        note(channel, strays->withoutTest);
    }
}

void tellOfStrays()
{
    // Waits for a call before which nothing was added. If channels 3 and 4 are noted before the
    // first call and 5 before the second, both calls return, and the third names all three
    // together.
    if (std::exchange(strays->areGrowing, false))
        return;
    tell(strays->throughOutage, "%1 went on through a power failure. It is being stopped.",
         "%1 went on through a power failure. They are being stopped.");
    tell(strays->withoutTest, "%1 was being driven without a test. It is being stopped.",
         "%1 were being driven without a test. They are being stopped.");
}

} // namespace engine::link
