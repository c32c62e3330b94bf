/*
 * Reads and changes how the channels of a board are combined, working on the shared tables alone.
 * A board is a run of 256 entries in the table of combined channels, and its pattern is described
 * by followersOf(). groupSizeOf() compares the table with that pattern, and combineBoard() writes
 * it.
 */
#include "engine/dialogs/boards/boardgroups.h"

#include "engine/base/state/availability.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/combinations.h"
#include "engine/link/wire/boardtable.h"
#include "records/channel.h"

#include <ranges>

namespace engine::dialogs {
namespace {

using base::shared;
using records::ChannelState;

constexpr int channelsPerBoard = 256;
constexpr int largestGroup = 32;

// The board's part of the table of combined channels.
auto entriesOf(int board)
{
    // Both ends are cut off at the channel count: with 300 channels, board 1 has 256 to 299 and
    // board 2 has none.
    const int first = std::min(board * channelsPerBoard, base::channelCount());
    return std::views::iota(first, std::min(first + channelsPerBoard, base::channelCount()));
}

// Channels at the tester's end that make up no whole group stay single.
int followersOf(int channel, int groupSize)
{
    // With 300 channels in groups of 32, channel 256 leads 31 followers, but 288 would need
    // channels up to 319 and gets 0.
    return channel % groupSize == 0 && channel + groupSize <= base::channelCount() ? groupSize - 1 : 0;
}

std::optional<int> busyChannelOf(int board)
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        const ChannelState state = base::stateOf(channel);
        // A channel counts for the board it is assigned to and for the one whose table entries it
        // lies in, as combineBoard() rewrites those entries.
        if ((link::boardNumberOf(channel) == board || channel / channelsPerBoard == board)
            && state != ChannelState::Available && state != ChannelState::Blocked)
            return channel;
    }
    return std::nullopt;
}

} // namespace

std::vector<int> combinableBoards()
{
    std::vector<int> boards;
    for (int board = 0; board < shared().boards.count(); ++board) {
        if (!busyChannelOf(board))
            boards.push_back(board);
    }
    return boards;
}

std::optional<int> groupSizeOf(int board)
{
    // The smallest size that fits wins, so a board without entries counts as not combined.
    for (int size = 1; size <= largestGroup; size *= 2) {
        const auto fits = [size](int channel) {
            return shared().combinedChannels[channel].NumBlocked == followersOf(channel, size);
        };
        if (std::ranges::all_of(entriesOf(board), fits))
            return size;
    }
    return std::nullopt;
}

Result<void> combineBoard(int board, int groupSize)
{
    if (const std::optional<int> busy = busyChannelOf(board)) {
        return failure(QString("Channel %1 is not available. The channels of board %2 are NOT changed.")
                           .arg(base::shownNumber(*busy))
                           .arg(board));
    }
    // All old groups are undone before the first new one is made, as an old group may reach across
    // the borders of the new ones.
    for (const int channel : entriesOf(board)) {
        base::splitChannels(channel);
        base::publishState(channel, ChannelState::Available, base::Stored::Later);
    }
    for (const int channel : entriesOf(board)) {
        if (channel % groupSize == 0)
            base::joinChannels(channel, followersOf(channel, groupSize),
                               base::GroupCurrentLimit::SumOfLimits);
    }
    base::frontEnd().UpdateMsGrd(-1);
    return {};
}

} // namespace engine::dialogs
