/*
 * Decides which channels may leave or rejoin service and carries the change out. The current use
 * is read from each channel's state, which changeUse publishes anew for the channels that differ
 * from the wish. On a high-power system the boards matter too: all mates must be idle, and touched
 * boards are reset at the end.
 */
#include "engine/dialogs/setup/channeluse.h"

#include "engine/api/link.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/link/wire/boardtable.h"

#include <set>

namespace engine::dialogs {
namespace {

using base::shared;
using records::ChannelState;

bool isIdle(int channel)
{
    return base::stateOf(channel) == ChannelState::Available || isOutOfUse(channel);
}

std::vector<int> boardMatesOf(int channel)
{
    return link::channelsOf(link::boardNumberOf(channel));
}

} // namespace

bool isOutOfUse(int channel)
{
    return base::stateOf(channel) == ChannelState::NotUsed;
}

bool mayChangeUse(int channel)
{
    return isIdle(channel)
           && (!link::isHighPowerSystem() || std::ranges::all_of(boardMatesOf(channel), isIdle));
}

bool leavesBoardEmpty(const std::vector<bool> &outOfUse, int channel)
{
    return link::isHighPowerSystem()
           && std::ranges::all_of(boardMatesOf(channel), [&](int mate) { return outOfUse.at(mate); });
}

std::vector<int> changeUse(const std::vector<bool> &outOfUse)
{
    std::vector<int> refused;
    std::set<int> changedBoards;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (outOfUse.at(channel) == isOutOfUse(channel))
            continue;
        // Asked again for each channel, as its state may have moved since the marks were made.
        // Channels changed earlier in this loop don't block their mates, because both new states
        // count as idle.
        if (!mayChangeUse(channel)) {
            refused.push_back(channel);
            continue;
        }
        base::publishState(channel, outOfUse[channel] ? ChannelState::NotUsed : ChannelState::Available);
        // A set, so a board with several changed channels is reset once.
        changedBoards.insert(link::boardNumberOf(channel));
    }
    if (link::isHighPowerSystem())
        std::ranges::for_each(changedBoards, ResetBoard);
    return refused;
}

} // namespace engine::dialogs
