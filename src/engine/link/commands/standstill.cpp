#include "engine/link/commands/standstill.h"

#include "engine/api/base.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/vocabulary.h"
#include "records/suspending.h"

#include <map>

namespace engine::link {
namespace {

struct Wishes {
    int count = 0;
    bool areOfOperator = false; // all since the channel last ran
};

constinit UnitOf<std::map<int, Wishes>> wishes; // by channel

void set(int channel, bool stands)
{
    if (stands == mustStand(channel))
        return;
    records::VBPositionData &position = base::shared().positions[channel];
    position.PendingFlags ^= records::mustStandFlag;
    if (position.Stat == records::ChannelState::NoController) // the other call doesn't store that
        StorePosXX(channel);
    else if (position.Stat != records::ChannelState::PowerFail) // no disk between the stops of an outage
        base::storePosition(channel);
}

} // namespace

Unit &standstillUnit()
{
    return wishes;
}

int standstillWishes(int channel)
{
    return (*wishes)[channel].count;
}

void keepStanding(int channel, WishOf whom)
{
    Wishes &known = (*wishes)[channel];
    ++known.count;
    known.areOfOperator = whom == WishOf::Operator && (known.areOfOperator || !mustStand(channel));
    set(channel, true);
}

bool isStoppedByOperatorAlone(int channel)
{
    return (*wishes)[channel].areOfOperator;
}

bool mustStand(int channel)
{
    return base::shared().positions[channel].PendingFlags & records::mustStandFlag;
}

void letRun(int channel)
{
    set(channel, false);
}

void noteSuspendedAlone(int channel)
{
    records::u8 &flags = base::shared().positions[channel].PendingFlags;
    if (flags & records::suspendedAloneFlag)
        return;
    flags |= records::suspendedAloneFlag;
    base::storePosition(channel);
}

void forgetSuspendedAlone(int channel)
{
    base::shared().positions[channel].PendingFlags &= records::u8(~records::suspendedAloneFlag);
}

bool standsForPowerFailure(int channel)
{
    const records::VBPositionData &position = base::shared().positions[channel];
    return position.Stat == records::ChannelState::PowerFail
           || (position.Flags & records::powerFailurePendingFlag);
}

bool runsOrWillRun(int channel)
{
    using enum records::ChannelState;
    return neighbours::start().isResumeDue(channel)
           || (isOneOf(base::shared().positions[channel].Stat, Active, Waiting, Start, Starting, SMBRefresh)
               && !mustStand(channel));
}

bool isDrivenRemotely(int channel)
{
    return base::shared().positions[channel].Stat == records::ChannelState::RemoteMaintenance
           && runs(modeBeforeStop(channel));
}

bool mayDriveItsCell(int channel)
{
    using enum records::ChannelState;
    const Mode mode = modeOf(base::shared().status[channel]);
    const records::ChannelState state = base::shared().positions[channel].Stat;
    return state == Active || records::movesCharge(mode) || (state == NoController && runs(mode));
}

bool mayRunOutOfReach(int channel)
{
    return base::shared().positions[channel].Stat == records::ChannelState::NoController
           && runs(modeBeforeStop(channel)) && !mustStand(channel);
}

bool goesOnUnlessStopped(int channel)
{
    return runsOrWillRun(channel) || mayRunOutOfReach(channel) || isDrivenRemotely(channel)
           || (neighbours::watchdogs().isAutoResumeDue(channel) && !mustStand(channel));
}

} // namespace engine::link
