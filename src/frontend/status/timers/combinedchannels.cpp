/*
 * Keeps the channel states in line with the combinations: a Blocked channel that follows none
 * becomes Available, and a free one that follows becomes Blocked. Both walks go upwards and carry
 * along the furthest follower met so far. UpdateCombined reloads the data, frees, and leaves the
 * blocking to blockFreeFollowers.
 */
#include "frontend/status/timers/combinedchannels.h"

#include "frontend/startup/config/channelfiles.h"
#include "frontend/startup/state/channelcells.h"
#include "frontend/startup/state/state.h"
#include "frontend/status/channels/selection.h"
#include "records/channel.h"

#include <stdexcept>

namespace frontend {
namespace {

// Channel 4 with a NumBlocked of 2 gives 6; with 0 it gives 4, so no channel follows.
int lastFollowerOf(int channel)
{
    return channel + state().combinedChannels[channel].NumBlocked;
}

} // namespace

void UpdateCombined()
{
    // Throws before any state is changed.
    if (const Result<void> loaded = LoadCombinedChannels().and_then(LoadChannelData); !loaded)
        throw std::runtime_error(loaded.error().toStdString());
    int lastFollower = -1;
    for (int channel = 0; channel < channelCount(); ++channel) {
        if (channel > lastFollower && stateOf(channel) == ChannelState::Blocked)
            changeState(channel, ChannelState::Available);
        // Comes after the test, or a channel would count as its own follower.
        lastFollower = std::max(lastFollower, lastFollowerOf(channel));
    }
    blockFreeFollowers();
    // Checked last, so the channels that do exist are already in order.
    if (lastFollower >= channelCount())
        throw std::out_of_range("A combined channel reaches beyond the last channel.");
}

void blockFreeFollowers()
{
    int lastFollower = -1;
    for (int channel = 0; channel < channelCount(); ++channel) {
        if (channel <= lastFollower && isFree(channel))
            changeState(channel, ChannelState::Blocked);
        lastFollower = std::max(lastFollower, lastFollowerOf(channel));
    }
}

} // namespace frontend
