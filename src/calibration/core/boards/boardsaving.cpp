/*
 * Turns what the operator typed for a board into a new board record and brings it into the
 * tester's files. changeOf works on copies only: it checks the input, builds the record and
 * compares the channel assignment, and its BoardChange carries all that saveBoard needs. saveBoard
 * then writes the channel states, the record and the timing switch, in an order that matters. A
 * suggested assignment is only handed back to the caller; saveBoard does not store it.
 */
#include "calibration/core/boards/boardsaving.h"

#include "boards/frame.h"
#include "boards/setup/choices.h"
#include "platform/files/inichange.h"
#include "records/combination.h"
#include "records/holdstest.h"
#include "records/layouts.h"

namespace calibration {
namespace {

using boards::BoardSettings, boards::DelayField, boards::TimingRefusal;
using records::BrdTypeStruct, records::ChannelState;

tl::expected<void, TimingRefusal> enterTiming(records::TVBBrdTypeStruct &board, const BoardSettings &settings)
{
    constexpr int shortestHeartbeat = 30, longestHeartbeat = 600;
    constexpr double slowestBrickMs = 70;
    const auto refusal = [](const char *text, DelayField field = DelayField::None) {
        return tl::unexpected(TimingRefusal{text, field});
    };
    // Without typed timing only the flag goes; the delays already in the record are not touched
    // here.
    if (!settings.timing) {
        board.SWFlags &= ~boards::userTimingFlag;
        return {};
    }
    const int heartbeat = settings.timing->lostHeartbeatSeconds;
    // 0 passes as "off", 30 and 600 pass as the limits, 29 and 601 are refused.
    if (heartbeat != 0 && (heartbeat < shortestHeartbeat || heartbeat > longestHeartbeat))
        return refusal("Lost heartbeat must be 30-600 seconds. Off is 0.");
    if (boards::isHBrick(board.brdType) && settings.timing->delays.dacOn < slowestBrickMs)
        return refusal("DAC ON delay must be at least 70ms for H brick.", DelayField::DacOn);
    // A speed that can't be read goes on as 0. A readable one is above 0 here, because changeOf
    // has refused the others before.
    return boards::enterUserTiming(board, boards::readSpeed(settings.speed).value_or(0), *settings.timing,
                                   boards::Heartbeat::AtBoardSpeed);
}

// Those beyond the board's last position have no state of their own, and get one when it comes back.
Result<void> updateStates(Tester &tester, int board, int last, bool comeBack)
{
    for (const int channel : tester.channelsOf(board)) {
        const records::PositionData &position = tester.PosData[channel];
        const bool isActive = tester.ExtParams[channel].BrdPos <= last;
        // Each call works in one direction. With `comeBack` false and `last` 3, positions from 4
        // on become NotApplicable; with true, positions 0 to 3 get a state, but only if they are
        // NotApplicable now, so a state that means something is not overwritten. Channels that
        // hold a test keep theirs.
        if (isActive != comeBack || isActive != (position.Stat == ChannelState::NotApplicable)
            || holdsTest(position))
            continue;
        // In a combination NumBlocked is 0 for the channels that follow the first. They come back
        // as Blocked, the first one as Available.
        const bool follows = tester.isCombined(channel) && tester.CombChans[channel].NumBlocked == 0;
        const ChannelState next = !isActive ? ChannelState::NotApplicable
                                  : follows ? ChannelState::Blocked
                                            : ChannelState::Available;
        const auto stored =
            tester.PosData.change(channel, [&](records::PositionData &each) { each.Stat = next; });
        if (!stored)
            return stored;
    }
    return {};
}

// A test's times and ampere-hours are counted in them, and its procedure was compiled for them.
Result<void> checkScales(const Tester &tester, int board, const BrdTypeStruct &next)
{
    // The plus signs make plain values of the fields, so the tuple's constructor needs no
    // reference into the record.
    const auto scalesOf = [](const BrdTypeStruct &each) {
        return std::tuple(+each.minorTic, +each.brdType, +each.SpecialRange);
    };
    if (scalesOf(next) == scalesOf(tester.BrdTypes[board]))
        return {};
    for (const int channel : tester.channelsOf(board)) {
        if (tester.mayHoldTest(channel))
            return failure(QString("Channel %1 holds a test. End it in the tester program before the speed, "
                                   "type or range switching of its board changes.")
                               .arg(tester.shownNumber(channel)));
    }
    return {};
}

Result<void> noteOwnTiming(const Tester &tester, bool usesOwnTiming)
{
    // Reads the stored records, so it has to run after the board's own record is written. A board
    // that gives up its own timing does not clear the switch while another board still has the
    // flag.
    const bool isUsed =
        usesOwnTiming || std::ranges::any_of(tester.BrdTypes.all(), [](const BrdTypeStruct &each) {
            return each.SWFlags & boards::userTimingFlag;
        });
    return platform::changeIni(tester.paths().inSystem("System.ini"), [&](platform::IniFile &ini) {
        ini.writeInt(u"Misc_Options", u"UseBoardTimingData", isUsed);
    });
}

} // namespace

bool offersOwnTiming(const Tester &tester)
{
    // If Debug.ini can't be loaded, a default IniFile takes its place and the missing value reads
    // as 0, so own timing is not offered.
    return tester.settings.SystemType == 0
           && platform::IniFile::load(tester.paths().inSystem("Debug.ini"))
                      .value_or(platform::IniFile())
                      .readInt(u"General", u"UseBoardTimingData", 0)
                  == 1;
}

tl::expected<BoardChange, TimingRefusal> changeOf(const Tester &tester, int board,
                                                  const BoardSettings &settings, const Assignment &present)
{
    const auto refusal = [](const QString &text) { return tl::unexpected(TimingRefusal{text}); };
    const BrdTypeStruct &before = tester.BrdTypes[board];
    records::TVBBrdTypeStruct record{};
    BrdTypeToVB(before, record);
    // Only a readable speed of 0 or less is refused here; unreadable text counts as 1 and passes
    // this check.
    if (boards::readSpeed(settings.speed).value_or(1) <= 0)
        return refusal("Board speed must be greater than 0. Board not saved");
    auto changed = boards::withSettings(tester.settings.SystemType, record, settings);
    if (!changed)
        return refusal(changed.error());
    // Starts from the present record, so a field that BrdTypeFromVB leaves alone keeps its value.
    BoardChange change{.record = before};
    if (offersOwnTiming(tester)) {
        if (const auto timed = enterTiming(*changed, settings); !timed)
            return tl::unexpected(timed.error());
        // Stays empty where own timing isn't offered, and saveBoard then leaves System.ini alone.
        change.usesOwnTiming = settings.timing.has_value();
    }
    BrdTypeFromVB(*changed, change.record);

    const int last = change.record.activeChan;
    const bool isWide = boards::hasWideBoards(tester.settings.SystemType); // always with all positions
    const bool isOtherCount = !isWide && last != before.activeChan;
    // With another count of positions this check is left out, because AdjustChanAssn below already
    // fails for a test on this board.
    if (!isOtherCount) {
        if (const auto checked = checkScales(tester, board, change.record); !checked)
            return refusal(checked.error());
    }
    if (isWide)
        return change;
    // activeChan is the last position, so 0 means position 0 alone. Going from 7 to 0 or from 0 to
    // 7 sets this, going from 7 to 3 does not.
    change.needsOtherFirmware = isOtherCount && (last == 0 || before.activeChan == 0);
    if (!isOtherCount && tester.settings.ChanContBrd == 1)
        return change;
    const auto adjusted = AdjustChanAssn(tester, present, board, last);
    // With the count unchanged a suggestion is only an extra, so failing to find one doesn't stop
    // the saving.
    if (!adjusted && isOtherCount)
        return refusal(adjusted.error());
    if (adjusted && *adjusted != present) {
        change.suggestion = *adjusted;
        // A place that no channel has at present makes a new channel.
        change.hasNewChannels = std::ranges::any_of(*adjusted, [&](const ChannelPlace &place) {
            return !tester.channelAt(place.board, place.position);
        });
    }
    return change;
}

// In this order no position is ever free that the board lacks, also after a power cut in between.
Result<void> saveBoard(Tester &tester, int board, const BoardChange &change)
{
    // Has to be read before the record changes, since undoing the first step needs the old last
    // position.
    const int before = lastPosition(tester, board);
    if (const auto closed = updateStates(tester, board, lastPosition(tester, change.record), false); !closed)
        return closed;
    const auto stored = tester.BrdTypes.change(board, [&](BrdTypeStruct &each) { each = change.record; });
    if (!stored) {
        // The record is still the old one, so the positions closed above get their states back.
        // The caller hears of the failed storing, not of how this went.
        std::ignore = updateStates(tester, board, before, true);
        return stored;
    }
    return updateStates(tester, board, lastPosition(tester, board), true).and_then([&] {
        return change.usesOwnTiming ? noteOwnTiming(tester, *change.usesOwnTiming) : Result<void>();
    });
}

} // namespace calibration
