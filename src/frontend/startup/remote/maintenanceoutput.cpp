/*
 * Turns a partner's line of text into a fixed output on one channel. The text is parsed, the value
 * is scaled to raw words by the channel's limits, and then the safety values and the output go to
 * the board in this order. The scaling comes before anything is sent, so a value that can't be
 * scaled leaves the channel untouched. Once sending has begun, a failure stops the channel.
 */
#include "frontend/startup/remote/maintenanceoutput.h"

#include "frontend/startup/boards/messages.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/state/state.h"
#include "frontend/startup/values/conversions.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"

#include <QtEndian>

namespace frontend {
namespace {

constexpr double wordBase = 65536;
constexpr double fullPower = 4294967295;

constexpr int maintenanceCommand = 40;
constexpr int dischargeBit = 16;
constexpr quint8 hyperSwitching = 4; // a SpecialRange
enum Offset { modeAt = 15, setPointAt = 16, positionAt = 30, rangeAt = 46 };

bool isHyperSwitching(int channel)
{
    return boardOf(channel).SpecialRange == hyperSwitching;
}

bool hasRanges(int channel)
{
    return boardOf(channel).brdType == 1 || boardOf(channel).brdType == 3;
}

// As in MRBstate. A hyper-switching board charges in range 1 and discharges in range 4.
quint8 rangeCode(int channel, const MaintenanceOutput &output)
{
    const int range = !isHyperSwitching(channel) ? output.range : output.charge ? 1 : 4;
    // The code stands in both halves of the byte: range 1 gives 0x33, range 2 gives 0x22 and range
    // 3 gives 0x11. Range 4 and any other number give 0.
    return range >= 1 && range <= 3 ? quint8(0x11 * (4 - range)) : 0;
}

float fullScaleCurrent(int channel, const MaintenanceOutput &output)
{
    const records::TVBChParm &limits = state().chParms[channel];
    const float Imax = output.charge ? limits.chg.Imax : limits.dis.Imax;
    // The direction chooses Imax, but the divisor is taken from the charge limits for both. Boards
    // without ranges use the undivided Imax.
    return hasRanges(channel) ? float(Imax / rangeDivisor(limits.chg, rangeCode(channel, output))) : Imax;
}

quint32 word(double value)
{
    // Clamped before rounding, so that too high a value becomes full scale and doesn't wrap. The
    // result has 32 bits because callers shift it up by 16.
    return platform::roundTo<quint16>(std::clamp(value, 0.0, rawFullScale)).value_or(0);
}

std::optional<double> shareOf(double value, double fullScale)
{
    // A value beyond full scale is cut to it and not refused; only a full scale that isn't above 0
    // gives nothing.
    return fullScale > 0 ? std::optional(std::clamp(value / fullScale, 0.0, 1.0)) : std::nullopt;
}

std::optional<quint32> wordOf(std::optional<double> share)
{
    return share ? std::optional(word(*share * rawFullScale)) : std::nullopt;
}

std::optional<quint32> powerWords(double watts, double fullScale)
{
    // The sign is dropped, since the direction travels in the mode byte or the range.
    const std::optional<double> share = shareOf(std::abs(watts), fullScale);
    if (!share)
        return std::nullopt;
    // The high word is truncated, and the low word takes what is left. Half of full power is
    // 2147483647.5: the high word is 32767, and the rest of 65535.5 is clamped to 65535.
    const double high = std::trunc(*share * fullPower / wordBase);
    return word(high) << 16 | word(*share * fullPower - high * wordBase);
}

std::optional<quint32> conductanceWords(double ohms, double voltageSpan, double current)
{
    // Written as a negation so that NaN is turned away too.
    if (!(ohms > 0 && voltageSpan > 0 && current > 0))
        return std::nullopt;
    // The full-scale resistance divided by the one asked for. With a span of 5 V, 10 A and 0.2
    // ohms it is 2.5: the high word is 2, and the low word is half of its full scale.
    const double conductance = voltageSpan / current / ohms;
    const double high = std::trunc(conductance);
    return word(high) << 16 | word((conductance - high) * rawFullScale);
}

quint32 externalWord(double volts, const records::TVBExtParam &limits)
{
    // Unlike the other modes, a value outside the limits gives 0 and isn't cut to the nearest
    // limit. Equal limits give 0 as well, so this mode is never refused.
    if (volts > limits.ECCmaxV || volts < limits.ECCminV)
        return 0;
    return wordOf(shareOf(volts - limits.ECCminV, limits.ECCmaxV - limits.ECCminV)).value_or(0);
}

bool sendOutput(int channel, const MaintenanceOutput &output, quint32 setPoint)
{
    std::optional<MasterMessage> message = BuildMasterMessage(channel);
    if (!message)
        return false;
    const auto position = quint8(state().extParams[channel].BrdPos);
    // Wide boards get the plain command and the position in a byte of its own. For the others the
    // position is part of the command: position 3 makes it 43.
    message->command() = quint8(maintenanceCommand + (settings().hasWideBoards() ? 0 : position));
    if (settings().hasWideBoards())
        message->bytes[positionAt] = position;

    const bool isDirected = output.mode <= MaintenanceOutput::Resistance;
    const bool hasDirectionBit = isDirected && !output.charge && !isHyperSwitching(channel);
    // Modes count from 1 on the board. Voltage is 2 here, so it is sent as 3 for a charge and as
    // 19 for a discharge.
    message->bytes[modeAt] = quint8(output.mode + 1 + (hasDirectionBit ? dischargeBit : 0));
    qToLittleEndian(setPoint, &message->bytes[setPointAt]);
    if (isDirected && hasRanges(channel))
        message->bytes[rangeAt] = rangeCode(channel, output);
    return isTaken(SendPreparedMessage(*message));
}

bool apply(int channel, const MaintenanceOutput &output, quint32 setPoint)
{
    if (!dll::SendSafetyValues(channel))
        return false;
    DelaySeconds(0.01);
    // A mode above WithoutSetPoint counts as applied once the safety values are sent.
    // WithoutSetPoint itself still sends a message, with 0 as its set point.
    return output.mode > MaintenanceOutput::WithoutSetPoint || sendOutput(channel, output, setPoint);
}

} // namespace

std::optional<MaintenanceOutput> parseMaintenance(QStringView text)
{
    constexpr int valueAt = 4;
    // Mode and range are single digits at fixed places, and the value begins at the fifth
    // character, as in "2", tab, "4", tab, "3.7", tab, "C".
    if (text.size() <= valueAt || text[0].digitValue() < 0 || text[2].digitValue() < 0)
        return std::nullopt;
    const QList<QStringView> rest = text.sliced(valueAt).split(u'\t');
    const std::optional<double> value = platform::parseFloat(rest.front());
    // Refuses NaN, and numbers that would overflow the float.
    if (!value || !(std::abs(*value) <= std::numeric_limits<float>::max()))
        return std::nullopt;
    // Only a field that begins with "C" means charge; a missing field means discharge.
    return MaintenanceOutput{.mode = text[0].digitValue(),
                             .charge = rest.value(1).startsWith(u'C'),
                             .range = text[2].digitValue(),
                             .value = float(*value)};
}

std::optional<quint32> setPointOf(int channel, const MaintenanceOutput &output)
{
    const records::TVBChParm &limits = state().chParms[channel];
    const double current = fullScaleCurrent(channel, output);
    const double voltageSpan = limits.maxV - limits.minV;
    switch (output.mode) {
    case MaintenanceOutput::Current:
    case MaintenanceOutput::CurrentToo:
        return wordOf(shareOf(std::abs(output.value), current));
    case MaintenanceOutput::Voltage:
        if (isHyperSwitching(channel) && !output.charge)
            return std::nullopt; // it would be taken for the highest voltage of a charge
        // Counted from the lowest voltage, which may be below 0: with limits of -5 V and 5 V, 0 V
        // is half of full scale.
        return wordOf(shareOf(output.value - limits.minV, voltageSpan));
    case MaintenanceOutput::Power:
        return powerWords(output.value, voltageSpan * current);
    case MaintenanceOutput::Resistance:
        return conductanceWords(output.value, voltageSpan, current);
    case MaintenanceOutput::ExternalRange:
        return externalWord(output.value, state().extParams[channel]);
    default:
        // The remaining modes get 0 and not an empty result, which the caller would take for a
        // refusal.
        return 0;
    }
}

bool ApplyRemoteMaintenance(int channel, const MaintenanceOutput &output)
{
    const std::optional<quint32> setPoint = setPointOf(channel, output);
    if (!setPoint)
        return false;
    const bool isApplied = apply(channel, output, *setPoint);
    if (!isApplied) // an output from before goes by limits from before, and perhaps only an answer got lost
        dll::ChStopDLL(channel, 0, 0);
    return isApplied;
}

} // namespace frontend
