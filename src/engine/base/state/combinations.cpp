#include "engine/base/state/combinations.h"

#include "engine/base/state/availability.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/stores/recordfiles.h"
#include "records/channel.h"
#include "records/combination.h"

namespace engine::base {
namespace {

using namespace records;

void derivePowerLimits(TVBChParm &parm)
{
    parm.chg.Plim = parm.chg.Imax * parm.maxV;
    parm.dis.Plim = parm.dis.Imax * parm.maxV;
}

void addCurrents(CdParm &sum, const CdParm &follower, GroupCurrentLimit limit)
{
    sum.Imax += follower.Imax;
    sum.Ilim = limit == GroupCurrentLimit::FullScale ? sum.Imax : sum.Ilim + follower.Ilim;
}

} // namespace

void joinChannels(int master, int followers, GroupCurrentLimit limit)
{
    if (!shared().chParms.has(master + followers))
        throwBadIndex(master + followers, shared().chParms.count());
    TVBChParm &parm = shared().chParms[master];
    shared().combinedChannels[master] = {i16(followers), parm.chg.Imax, parm.dis.Imax};
    publishState(master, ChannelState::Available, Stored::Later);
    for (int follower = master + 1; follower <= master + followers; ++follower) {
        addCurrents(parm.chg, shared().chParms[follower].chg, limit);
        addCurrents(parm.dis, shared().chParms[follower].dis, limit);
        shared().combinedChannels[follower].NumBlocked = 0;
        publishState(follower, ChannelState::Blocked, Stored::Later);
    }
    derivePowerLimits(parm);
}

void splitChannels(int master)
{
    TCombChan &group = shared().combinedChannels[master];
    if (group.NumBlocked == 0)
        return;
    const int last = std::min(master + group.NumBlocked, channelCount() - 1);
    for (int follower = master + 1; follower <= last; ++follower) {
        if (stateOf(follower) == ChannelState::Blocked)
            publishState(follower, ChannelState::Available, Stored::Later);
    }
    group.NumBlocked = 0;
    TVBChParm &parm = shared().chParms[master];
    parm.chg.Imax = parm.chg.Ilim = group.chgImax;
    parm.dis.Imax = parm.dis.Ilim = group.disImax;
    derivePowerLimits(parm);
}

Result<void> StoreCombinedChannels()
{
    return updateRecords<StoredCombChan>(u"combCh.cfg", {0, channelCount()},
                                         [](int channel, StoredCombChan &stored) {
                                             const TCombChan &group = shared().combinedChannels[channel];
                                             stored = {group.NumBlocked, group.chgImax, group.disImax};
                                         });
}

} // namespace engine::base
