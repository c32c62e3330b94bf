/*
 * Offers, forms and splits groups of neighbouring channels. The offer and the joining judge each
 * candidate with checkMember, but the board's kind and the group's alignment are looked at only
 * for the offer, so combineChannels relies on a follower count that came from groupsOffered.
 * Joining and splitting both go through store, which changes the shared records and files together
 * and then stores the positions. Splitting also takes the former members and queues the steps that
 * bring them to rest.
 */
#include "engine/calibration/check/combining.h"

#include "engine/api/start.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/combinations.h"
#include "engine/base/state/shared.h"
#include "engine/calibration/channel/boardkinds.h"
#include "engine/calibration/channel/recordchange.h"
#include "engine/link/commands/commands.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/frame.h"
#include "platform/oneof.h"

#include <bit>

namespace engine::calibration {
namespace {

using namespace std::chrono_literals;
using base::shared;
using platform::isOneOf;
using records::ChannelState;

int followersOf(int channel)
{
    return shared().combinedChannels[channel].NumBlocked;
}

// The master is passed here as its own member too, so it must itself be free and without
// followers. The position is looked up first, so that a number past the last channel is refused
// before its board is asked for.
Result<void> checkMember(int master, int member)
{
    if (!shared().positions.has(member) || link::boardNumberOf(member) != link::boardNumberOf(master))
        return failure(
            QString("Channel %1 and channel %2 cannot be combined because they are not on the same board.")
                .arg(base::shownNumber(master))
                .arg(base::shownNumber(member)));
    const QString cannot = QString("Channel %1 cannot be combined because ").arg(base::shownNumber(member));
    if (base::isUnderMaintenance(member) || !checkHoldsNoTest(member))
        return failure(cannot + "it is not Available.");
    if (followersOf(member) != 0)
        return failure(cannot + "it is already combined.");
    return {};
}

bool canCombine(const records::TVBBrdTypeStruct &board)
{
    if (link::hasWideBoards())
        return base::settings().SystemType != 2 && isOneOf(board.brdType, SingleRangeBoard, MultirangeBoard);
    return isOneOf(board.brdType, SingleRangeBoard, MultirangeBoard, H3Brick, H2Brick)
           && board.activeChan != 0;
}

// A group begins at a position that is a multiple of its size.
int mostFollowers(int channel, int boardLimit)
{
    // With groups of up to 8, position 4 gives 4 | 8 = 12, which ends in two zero bits: a group of
    // 4, so 3 followers. Position 0 gives 8 | 0 = 8 and thus 7 followers; without the OR it would
    // have no set bit to count up to.
    const int largestGroup = link::hasWideBoards() ? 32 : 8;
    const int position = shared().extParams[channel].BrdPos;
    if (channel % 2 != 0 || boardLimit <= 0)
        return 0;
    // Such a position has no alignment to go by, so the largest group stands and checkMember ends
    // the count in groupsOffered.
    if (position % 2 != 0 || position >= largestGroup)
        return largestGroup - 1;
    return std::min(1 << std::countr_zero(unsigned(position | largestGroup)), boardLimit) - 1;
}

Result<std::vector<int>> store(const std::vector<int> &members, const std::function<void()> &change)
{
    // The positions are stored after the change has succeeded; a failure skips them and is passed
    // on.
    return changeAndStore(members, Files::Combinations, change).map([&] {
        std::ranges::for_each(members, base::storePosition);
        return members;
    });
}

void bringToRest(Sequence &steps, int channel)
{
    // The steps run after this function has returned, so each keeps its own copy of the channel.
    // The closing condition holds the sequence until the halt that the last step began is over.
    steps.then([channel] { SendCal(channel); }).pause(20ms);
    steps.then([channel] { link::SendMaintRest(channel); }).pause(10ms);
    steps.then([channel] { link::stopChannel(channel, link::Until::Resumed); }).pause(10ms);
    steps.then([channel] { link::SendMaintRest(channel); }).pause(10ms);
    steps.then([channel] { link::terminateTest(channel, link::Afterwards::Available); }).pause(10ms);
    steps.then([channel] {
        driveChannel(channel, metrology::fullRange, Direction::Charge, Control::ConstantOutput, 0);
        haltChannel(channel);
    });
    steps.until([channel] { return !isBeingHalted(channel); });
}

} // namespace

std::vector<int> groupsOffered(int channel, int boardLimit)
{
    // An existing group can be kept as it is or dissolved, but not resized in one go.
    if (followersOf(channel) != 0)
        return {0, followersOf(channel)};
    if (!canCombine(link::boardOf(channel)))
        return {};
    std::vector groups{0};
    // Members must follow each other without a gap, so the first one that doesn't fit ends the
    // search. Sizes are powers of two: if the fifth follower is unfit, counts 1 to 4 are visited
    // and 0, 1 and 3 are offered.
    for (int count = 1; count <= mostFollowers(channel, boardLimit) && checkMember(channel, channel + count);
         ++count) {
        if (std::has_single_bit(unsigned(count + 1)))
            groups.push_back(count);
    }
    return groups;
}

Result<std::vector<int>> combineChannels(int master, int followers)
{
    // Every member is checked before anything is stored, so a refusal leaves the records
    // untouched.
    std::vector<int> members;
    for (int member = master; member <= master + followers; ++member) {
        if (const Result<void> fits = checkMember(master, member); !fits)
            return failure(fits.error());
        const records::TVBChParm &first = shared().chParms[master], &other = shared().chParms[member];
        if (other.maxV != first.maxV || other.minV != first.minV)
            return failure("Channels cannot be combined because they do not have the same voltage specs.");
        members.push_back(member);
    }
    return store(members, [&] { base::joinChannels(master, followers, base::GroupCurrentLimit::FullScale); });
}

Result<std::vector<int>> UncombineChannels(int master, Sequence &steps)
{
    // The members are collected before the split, while the follower count and the Blocked states
    // still describe the group.
    std::vector members{master};
    for (int member = master + 1; member <= master + followersOf(master) && shared().positions.has(member);
         ++member) {
        if (base::stateOf(member) == ChannelState::Blocked)
            members.push_back(member);
    }
    return checkCanTake(master)
        .and_then([&] { return store(members, [&] { base::splitChannels(master); }); })
        .map([&](const std::vector<int> &stored) {
            // The split is already stored here, so a member that can't be taken gets no steps but
            // is still returned for sending to the board.
            for (const int member : stored) {
                if (takeChannel(member, Driver::Run))
                    bringToRest(steps, member);
            }
            return stored;
        });
}

} // namespace engine::calibration
