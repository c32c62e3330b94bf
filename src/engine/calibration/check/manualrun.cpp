/*
 * Converts a value for a manual run into the board's number and drives the channel with it.
 * CheckSetValue scales the value, then startManualRun takes the channel, sends its safety values
 * and passes the number on to the board. The number is relative to the full scale of the range and
 * mode, so both calls need the same ManualSetting. A failure on the way leaves the channel
 * released or being halted, depending on whether it may already be running. The channel search at
 * the end depends on the channels' states alone.
 */
#include "engine/calibration/check/manualrun.h"

#include "boards/naming.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/calibration/channel/boardkinds.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "engine/start/board/calibration.h"
#include "metrology/twopoint.h"
#include "platform/texts/numbers.h"
#include "records/channelstate.h"

namespace engine::calibration {
namespace {

using base::shared;
using metrology::fullWord;
using Checked = tl::expected<SetValue, ValueRefusal>;

const records::CdParm &sideOf(const ManualSetting &setting)
{
    return metrology::sideOf(shared().chParms[setting.channel], setting.direction);
}

// `sentence` names the direction as %1, or with a capital as %2.
Checked refusal(const ManualSetting &setting, QString sentence, bool exceedsSafety = false)
{
    const bool charges = setting.direction == Direction::Charge;
    // The closing sentence is appended first, so that its direction is filled in together with
    // those in the given text. Replacing also copes with a marker that is absent or occurs twice.
    sentence.append("\r\nCannot run %1.").replace("%1", charges ? "charge" : "discharge");
    return tl::unexpected(
        ValueRefusal{sentence.replace("%2", charges ? "Charge" : "Discharge"), exceedsSafety});
}

qint64 wordOf(double part, double whole)
{
    // A quarter of the whole becomes a quarter of the full word. A quotient that can't be rounded
    // to an integer counts as 0.
    return platform::roundTo(part * fullWord / whole).value_or(0);
}

quint32 fixedPoint(double whole, double fraction)
{
    // The upper 16 bits hold the whole part, cut to an integer and capped at the full word; the
    // lower 16 hold the fraction. A whole of 3 with a fraction of 32768 gives 0x00038000.
    return quint32(std::min(whole, fullWord)) << 16 | quint16(fraction);
}

Checked currentValue(const ManualSetting &setting, double amperes)
{
    const double fullScale = rangeMaximum(setting);
    // Written as a negation so that a NaN is refused as well.
    if (!(fullScale > 0))
        return refusal(setting, "%2 current = 0.");
    // The limit has single precision: 0.7 A must pass a limit of 0.7 A.
    if (amperes > sideOf(setting).Ilim * (1 + 1e-7) && !setting.ignoresSafeties)
        return refusal(setting, "Required %1 current exceeds range current limit.", true);
    // The range caps the current after the limit has been checked. With a limit of 3 A and a range
    // of 1 A, 2 A is accepted and becomes 1 A, while 4 A is refused.
    amperes = std::min(amperes, fullScale);
    return SetValue{amperes, wordOf(amperes, fullScale)};
}

Checked wideValue(const ManualSetting &setting, double value, double span)
{
    constexpr double fractions = 65536;
    const double fullScale = rangeMaximum(setting);
    if (!(fullScale > 0))
        return refusal(setting, "Maximum %1 current = 0.");
    if (!(span > 0))
        return refusal(setting, "The channel has no voltage range.");
    if (setting.mode == ControlMode::Power) {
        // Full power maps to the largest 32-bit number. With a span of 5 V and 10 A that is 50 W,
        // so 25 W becomes 0x7FFFFFFF, split into its upper and lower halves for fixedPoint.
        const double fullPower = span * fullScale;
        const double code =
            std::min(std::abs(value), fullPower) / fullPower * std::numeric_limits<quint32>::max();
        return SetValue{.value = value, .wide = fixedPoint(code / fractions, std::fmod(code, fractions))};
    }
    // The code grows as the resistance falls: 5 V / 0.2 ohms / 10 A is 2.5, sent as a whole of 2
    // and half of the full word. A value of 0, or one so small that the quotient overflows, is
    // refused before fixedPoint converts it.
    const double code = span / value / fullScale;
    if (!(value > 0) || !std::isfinite(code))
        return refusal(setting, "The resistance must be above 0.");
    return SetValue{.value = value, .wide = fixedPoint(code, std::fmod(code, 1) * fullWord)};
}

// The boards of system type 5 don't apply the calibration themselves.
quint16 wordForBoard(const ManualSetting &setting, qint64 word)
{
    // The calibration line is solved for the raw word: with slope 1.1 and offset 10, a word of
    // 1000 becomes 900. A slope of 0 counts as 1 to avoid the division.
    double raw = double(word);
    if (base::settings().SystemType == 5 && setting.mode == ControlMode::Current) {
        const records::CdParm side = sideOf(setting);
        const auto [slope, offset] = metrology::measuredFields(setting.range);
        raw = (raw - side.*offset) / (side.*slope != 0 ? side.*slope : 1);
    }
    // The correction can push the word past either end, so it is clamped before it is narrowed to
    // 16 bits.
    return platform::roundTo<quint16>(std::clamp(raw, 0.0, fullWord)).value_or(0);
}

link::MsgType maintenanceCommand(const ManualSetting &setting, const SetValue &value)
{
    constexpr int modeOffset = 17, valueOffset = 18, rangeOffset = 48;
    constexpr int dischargeFlag = 16, rangeStep = 0x11, hyperSwitchCharging = 0x33;
    const records::TVBBrdTypeStruct &board = link::boardOf(setting.channel);
    const bool charges = setting.direction == Direction::Charge;
    int mode = int(setting.mode) + 1, range = 0;
    // This relies on the order of ControlMode: the modes before ECC carry a direction and a range,
    // the later ones neither. A HyperSwitch board is told the direction in the range byte, other
    // boards by a flag in the mode. Current is mode 2 when charging and 18 when discharging.
    if (setting.mode < ControlMode::ECC && board.SpecialRange == HyperSwitch) {
        range = charges ? hyperSwitchCharging : 0;
    } else if (setting.mode < ControlMode::ECC) {
        mode += charges ? 0 : dischargeFlag;
        // The distance from the full range is repeated in both hex digits, so one step down is
        // 0x11 and two are 0x22.
        range = link::hasSeveralRanges(board) ? (metrology::fullRange - setting.range) * rangeStep : 0;
    }
    link::MsgType message = link::channelRequest(setting.channel, link::ChannelCommand::Maintenance);
    link::put<quint8>(message, modeOffset, quint8(mode));
    // Tests whether there is a word, not whether it is zero: a word of 0 is a valid setting.
    link::put<quint32>(message, valueOffset, value.word ? wordForBoard(setting, *value.word) : value.wide);
    link::put<quint8>(message, rangeOffset, quint8(range));
    return message;
}

Result<void> drive(const ManualSetting &setting, const SetValue &value)
{
    constexpr double calibrationSeconds = 0.02;
    // startManualRun has just sent the calibration, and this leaves the board time before the next
    // message.
    link::WaitPolling(calibrationSeconds);
    // A stop left over from an earlier run could otherwise end the new one.
    link::cancelPendingStop(setting.channel);
    if (link::wasAnswered(link::SendBoardMessage(maintenanceCommand(setting, value))))
        return {};
    haltChannel(setting.channel); // perhaps only the answer got lost
    return failure(boards::boardWithAddress(link::boardNumberOf(setting.channel))
                   + QString(" did not answer, so channel %1 is being stopped. Check the board's connection.")
                         .arg(base::shownNumber(setting.channel)));
}

bool mayBeDriven(int channel)
{
    // Channels already under maintenance count too, so the operator can return to one that he is
    // driving.
    return base::stateOf(channel) == records::ChannelState::Available || base::isUnderMaintenance(channel);
}

int searchUpwards(int channel)
{
    // The search ends at the last channel even if that can't be driven, so the result has to be
    // checked where this matters.
    while (channel < base::channelCount() - 1 && !mayBeDriven(channel))
        ++channel;
    return channel;
}

} // namespace

double rangeMaximum(const ManualSetting &setting)
{
    const records::CdParm &side = sideOf(setting);
    if (setting.range == metrology::fullRange || !link::hasSeveralRanges(link::boardOf(setting.channel)))
        return side.Imax;
    const double ratio = metrology::ratioOf(side, setting.range);
    // A missing ratio gives 0, which currentValue and wideValue refuse. An Imax of 10 A with a
    // ratio of 20 gives 0.5 A.
    return ratio > 0 ? side.Imax / ratio : 0;
}

Checked CheckSetValue(const ManualSetting &setting, double value)
{
    const double minV = shared().chParms[setting.channel].minV, maxV = shared().chParms[setting.channel].maxV;
    const records::TVBExtParam &ext = shared().extParams[setting.channel];
    switch (setting.mode) {
    case ControlMode::Output:
    case ControlMode::Current:
        return currentValue(setting, value);
    case ControlMode::Voltage:
        // A voltage outside the channel's range is moved to its nearer end instead of being
        // refused. The word counts from minV: between -5 V and 5 V, 0 V is half of the full word.
        value = std::max(minV, std::min(value, maxV));
        return SetValue{value, wordOf(value - minV, maxV - minV)};
    case ControlMode::Power:
    case ControlMode::Resistance:
        return wideValue(setting, value, maxV - minV);
    case ControlMode::ECC:
        // Outside the ECC window the word is 0, while the value is kept as typed.
        if (value < ext.ECCminV || value > ext.ECCmaxV)
            return SetValue{value, 0};
        return SetValue{value, wordOf(value - ext.ECCminV, double(ext.ECCmaxV) - ext.ECCminV)};
    default:
        return SetValue{value};
    }
}

Result<void> checkStart(const ManualSetting &setting)
{
    const int next = setting.channel + 1;
    // A master is known by its follower count. A channel inside a group is known by the Blocked
    // one after it; the lookup guards the last channel, which has no next.
    if (shared().combinedChannels[setting.channel].NumBlocked != 0
        || (shared().positions.has(next) && base::stateOf(next) == records::ChannelState::Blocked))
        return failure("This channel is combined with others. It must be uncombined to run in this mode.");
    if (setting.mode == ControlMode::Voltage && link::boardOf(setting.channel).SpecialRange == HyperSwitch)
        return failure("Voltage Discharge not allowed in Rivevozuvir");
    if (setting.mode == ControlMode::Resistance && setting.direction == Direction::Charge)
        return failure("Resistance is not valid in Charge mode.");
    // SimpleCal drives nothing, so it is checked as for a run instead of as for driving by hand.
    return checkCanTake(setting.channel, setting.mode == ControlMode::SimpleCal ? Driver::Run : Driver::Hand);
}

Result<void> startManualRun(const ManualSetting &setting, const SetValue &value)
{
    const int channel = setting.channel;
    // Read before the channel is taken, since afterwards it would be under maintenance in either
    // case.
    const bool wasDriven = base::isUnderMaintenance(channel);
    const Result<void> taken = checkStart(setting).and_then([&] {
        return setting.mode == ControlMode::SimpleCal ? Result<void>() : takeChannel(channel, Driver::Hand);
    });
    if (!taken)
        return taken;
    // On some systems only the board watches the cell's voltage, by the limits that it was sent last.
    if (const Result<void> limited = start::sendSafetyValues(channel); !limited) {
        // A channel that was already driven may still carry current and must be halted; one that
        // was only just taken can simply be released.
        if (wasDriven)
            haltChannel(channel);
        else
            releaseChannel(channel);
        return limited;
    }
    // Old problem bits would make culpritOf blame the previous run. They are cleared before
    // driving, so that those of the new run are not lost.
    base::arrays().safety[channel].ProblemBM = 0;
    return setting.mode == ControlMode::SimpleCal ? Result<void>() : drive(setting, value);
}

int chooseChannel(int previous, int wanted)
{
    const int count = base::channelCount();
    // Going up past the end, or onto a last channel that can't be driven, starts again from the
    // bottom.
    if (wanted >= count || (wanted == count - 1 && wanted > previous && !mayBeDriven(wanted)))
        return searchUpwards(0);
    if (wanted > previous)
        return searchUpwards(wanted);
    for (int visited = 0; visited < count; ++visited) {
        // Adding the count keeps the index from going negative when `wanted` is -1: with 8
        // channels the first one tried is 7, the last one 0.
        if (const int channel = (wanted - visited + count) % count; mayBeDriven(channel))
            return channel;
    }
    return previous;
}

int firstAvailableChannel()
{
    // With no channel to drive this is the last one, so callers can't take the answer as proof of
    // availability.
    return searchUpwards(0);
}

} // namespace engine::calibration
