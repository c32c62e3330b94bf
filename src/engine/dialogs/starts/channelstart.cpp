/*
 * Calls the start routine with at most this one channel selected, and clears the selection both
 * before and after the call.
 */
#include "engine/dialogs/starts/channelstart.h"

#include "engine/base/state/availability.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"

namespace engine::dialogs {

using enum records::ChannelState;

void startOneChannel(int channel, const StartRequest &request)
{
    base::deselectChannels();
    // A channel in another state keeps that state and is not selected.
    if (base::stateOf(channel) == Available)
        base::publishState(channel, Selected);
    start::StartTestOnChannels(request);
    base::deselectChannels();
    base::publishPosition(channel);
}

} // namespace engine::dialogs
