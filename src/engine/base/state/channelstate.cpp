#include "engine/base/state/channelstate.h"

#include "engine/base/events/guard.h"
#include "engine/base/neighbours/remote.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/positions.h"
#include "records/position.h"

namespace engine::base {
namespace {

constexpr int statePlace = 660;

} // namespace

void publishState(int channel, records::ChannelState state, Stored stored)
{
    shared().positions[channel].Stat = state;
    if (stored == Stored::Now)
        publishPosition(channel);
    else
        frontEnd().UpdateMsGrd(channel);
}

void deselectChannels()
{
    for (int channel = 0; channel < channelCount(); ++channel) {
        if (shared().positions[channel].Stat == records::ChannelState::Selected)
            publishState(channel, records::ChannelState::Available);
    }
}

void publishPosition(int channel)
{
    frontEnd().UpdateMsGrd(channel);
    storePosition(channel);
    const records::ChannelState state = shared().positions[channel].Stat;
    if (state != records::ChannelState::Selected && state != records::ChannelState::Start)
        neighbours::remote().dropStartData(channel); // or they would act on somebody else's start
}

void storePosition(int channel)
{
    using records::ChannelState;
    guarded(statePlace, [&] {
        if (!shared().positions.has(channel))
            return;
        const ChannelState state = shared().positions[channel].Stat;
        if (state <= ChannelState::NotApplicable && state != ChannelState::NoController)
            StorePosXX(channel);
    });
}

extern "C" void SetPosStatusDLL(qint32 channel)
{
    storePosition(channel);
}

extern "C" void PublishState(qint32 channel, quint16 state)
{
    guarded(statePlace, [&] { publishState(channel, records::ChannelState(state)); });
}

} // namespace engine::base
