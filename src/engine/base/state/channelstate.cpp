#include "engine/base/state/channelstate.h"

#include "engine/base/events/guard.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/shared.h"

namespace engine::base {
namespace {

constexpr int statePlace = 660; // as of SetPosStatusDLL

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
    neighbours::start().SetPosStatusDLL(channel);
}

extern "C" void PublishState(qint32 channel, quint16 state)
{
    guarded(statePlace, [&] { publishState(channel, records::ChannelState(state)); });
}

} // namespace engine::base
