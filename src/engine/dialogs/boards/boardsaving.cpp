/*
 * Takes the operator's settings for a board through to its record, its file and the board itself.
 * withTiming() works on a copy and can be refused without effect; QuitBdPwrSelection() puts the
 * question about power; saveBoard() does the checks that need the present tables, then stores,
 * updates the channel states and sends. The shared board table is what those checks and states are
 * based on, so the moment at which the new record enters it matters.
 */
#include "engine/dialogs/boards/boardsaving.h"

#include "boards/setup/choices.h"
#include "engine/api/start.h"
#include "engine/base/events/notices.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/link/commands/boardconfig.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/frame.h"
#include "engine/prompts/passworddlg.h"
#include "platform/oneof.h"
#include "records/channel.h"

namespace engine::dialogs {
namespace {

using base::shared;
using platform::Severity;
using records::ChannelState;
using records::TVBBrdTypeStruct;

// Finds the lower channel whose group reaches this one: if channel 4 has NumBlocked 3, it is the
// master of 5, 6 and 7. A master or a single channel gets nothing.
std::optional<int> masterOf(int channel)
{
    for (int master = 0; master < channel; ++master) {
        if (master + shared().combinedChannels[master].NumBlocked >= channel)
            return master;
    }
    return std::nullopt;
}

// activeChan is the highest position in use, not a count: 7 means positions 0 to 7.
bool isWithin(const TVBBrdTypeStruct &board, int channel)
{
    return shared().extParams[channel].BrdPos <= board.activeChan;
}

// A combined channel keeps the full scale of all its channels, and would drive its cell with a part of the
// current. One that goes as a whole comes back as a whole.
Result<void> checkKeepsGroups(int board, const TVBBrdTypeStruct &next)
{
    for (const int channel : link::channelsOf(board)) {
        const std::optional<int> master = masterOf(channel);
        if (!master || !isWithin(shared().boards[board], channel) || isWithin(next, channel))
            continue;
        // Refused when a follower drops out while its master stays, or when the master is on
        // another board. Going from activeChan 7 to 3, a group on positions 2 to 5 is refused, but
        // one on 4 to 7 goes as a whole and passes.
        if (shared().extParams[*master].BrdNr != board || isWithin(next, *master))
            return failure(QString("Channel %1 is combined with channel %2, which would no longer be active. "
                                   "Uncombine them first. The settings for board %3 are NOT saved.")
                               .arg(base::shownNumber(*master))
                               .arg(base::shownNumber(channel))
                               .arg(board));
    }
    return {};
}

void updateChannelStates(int board)
{
    for (const int channel : link::channelsOf(board)) {
        const ChannelState state = base::stateOf(channel);
        const bool isActive = isWithin(shared().boards[board], channel);
        // Touches only channels whose state disagrees with the board's record. One that comes back
        // is blocked if a master still covers it, otherwise available.
        if (isActive == (state != ChannelState::NotApplicable))
            continue;
        base::publishState(channel, !isActive           ? ChannelState::NotApplicable
                                    : masterOf(channel) ? ChannelState::Blocked
                                                        : ChannelState::Available);
    }
}

// A doubt that is not dangerous is settled by the confirmation alone; a dangerous one needs the
// password as well.
bool confirmInSpiteOf(const boards::PowerDoubt &doubt)
{
    const Severity severity = doubt.isDangerous ? Severity::Warning : Severity::Question;
    if (!platform::confirmCarefully(doubt.warning, severity))
        return false;
    if (!doubt.isDangerous)
        return true;
    const auto typed = platform::askSecret("Override Board Settings Safety", "Please enter password.");
    if (typed && prompts::matchesSetting(passwords::boardSettings, *typed))
        return true;
    base::warn("Incorrect password");
    return false;
}

// One code stands for the type of boards with one channel, and another for that of boards with several.
bool haveSameType(const TVBBrdTypeStruct &one, const TVBBrdTypeStruct &other)
{
    const int systemType = base::settings().SystemType;
    // Both codes are looked up in the list for the channel count of `one`, so codes that lead to
    // the same entry count as one type.
    const QStringList types = boards::boardTypeChoices(systemType, one.activeChan + 1);
    return boards::boardTypeIndex(systemType, types, one.brdType)
           == boards::boardTypeIndex(systemType, types, other.brdType);
}

// Timing given in the settings comes first. Without it, the board's own timing is kept as long as
// its type stays the same; in all other cases the defaults are entered.
tl::expected<void, boards::TimingRefusal> enterTiming(TVBBrdTypeStruct &board, const TVBBrdTypeStruct &before,
                                                      const boards::BoardSettings &settings)
{
    const auto speedOf = [](const TVBBrdTypeStruct &each) {
        // Eight channels with a minorTic of 250 give 8 * 250 / 1000 = 2.
        return (each.activeChan + 1) * each.minorTic / 1000.0;
    };
    const double typed = boards::readSpeed(settings.speed).value_or(0);
    if (settings.timing)
        return boards::enterUserTiming(board, typed, *settings.timing);
    // The old delays are read at the old speed and entered at the new one, so a change of speed
    // alone does not lose them.
    if ((before.SWFlags & boards::userTimingFlag) && haveSameType(board, before))
        return boards::enterUserTiming(board, speedOf(board), boards::storedTiming(before, speedOf(before)));
    return boards::enterDefaultTiming(board, typed);
}

} // namespace

bool usesBoardTimingData()
{
    return base::ReadDebugIniBool(u"General", u"UseBoardTimingData", false);
}

Result<void> checkBoardIsIdle(int board)
{
    using enum ChannelState;
    for (const int channel : link::channelsOf(board)) {
        if (!platform::isOneOf(base::stateOf(channel), Available, Blocked, NotApplicable)) {
            return failure(QString("Channel %1 is not available. The settings for board %2 are NOT saved.")
                               .arg(base::shownNumber(channel))
                               .arg(board));
        }
    }
    return {};
}

tl::expected<TVBBrdTypeStruct, boards::TimingRefusal> withTiming(const TVBBrdTypeStruct &board,
                                                                 const boards::BoardSettings &settings)
{
    auto changed = boards::withSettings(base::settings().SystemType, board, settings);
    if (!changed)
        return tl::unexpected(boards::TimingRefusal{changed.error()});
    // Fills in *changed in place; it is returned only if the timing was accepted.
    return enterTiming(*changed, board, settings).map([&] { return *changed; });
}

Result<bool> saveBoard(int board, const TVBBrdTypeStruct &record)
{
    if (const Result<void> idle = checkBoardIsIdle(board); !idle)
        return failure(idle.error());
    if (!link::hasWideBoards()) {
        // Has to run before the exchange below, because it compares the new record with the one
        // still in the table.
        if (const Result<void> kept = checkKeepsGroups(board, record); !kept)
            return failure(kept.error());
    }
    // Storing is told only the board number, so the record has to be in the table first. If that
    // fails, the old one is put back.
    const TVBBrdTypeStruct before = std::exchange(shared().boards[board], record);
    if (const Result<void> stored = base::StoreBrdCfg(board); !stored) {
        shared().boards[board] = before;
        return failure(stored.error());
    }
    if (!link::hasWideBoards())
        updateChannelStates(board);
    return link::SendBoardConfig(board);
}

bool QuitBdPwrSelection(int Chan, int BrdType)
{
    const records::TVBChParm &channel = shared().chParms[Chan];
    const auto doubt =
        boards::powerDoubt(base::settings().SystemType, BrdType, channel.chg.Plim, channel.dis.Plim);
    // Without a doubt nothing is asked and the result is false, so saving goes on.
    return doubt && !confirmInSpiteOf(*doubt);
}

} // namespace engine::dialogs
