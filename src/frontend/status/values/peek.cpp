/*
 * Turns a channel's raw status record into current, voltage, time, charge and energy, and reads
 * the auxiliary inputs assigned to it. peek_values checks the number and the record before
 * channelValues computes; whoever calls the latter directly must pass a channel that exists. The
 * scale of a counter depends on the mode it was counted in, so addCounters prepares one set each
 * for the total, the present half cycle and the last one. What cannot be computed is left empty.
 */
#include "frontend/status/values/peek.h"

#include "formats/waveform/zeropoint.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/state/state.h"
#include "frontend/startup/values/conversions.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/countedmodes.h"
#include "records/devices/auxiliary.h"

namespace frontend {
namespace {

using records::Mode;

constexpr int auxInputsPerBoard = 128;
constexpr int numbersPerByte = 256;
constexpr int lastLowBoard = 31; // the channel numbers of later boards need a ninth bit
constexpr int highestHiChByte = 31;

// The defaults are neutral where a value divides or multiplies, and 0 where one has to be
// supplied.
struct CounterScales {
    float rangeRatio = 1, fullScale = 0, span = 0, tFactor = 1, mass = 1;
};

// Rebuilds the channel number in the record and looks up whether it leads back to this channel.
// Without wide boards, Chan 4 on board 32 gives 260; with them, Chan 4 and a HiChByte of 2 give
// 516. A HiChByte above 31 is ignored, and the number is then Chan alone.
bool isOwnStatus(int channel)
{
    const records::VBchInfoType &status = state().status[channel];
    int number = status.Chan;
    if (!settings().hasWideBoards())
        number += state().extParams[channel].BrdNr > lastLowBoard ? numbersPerByte : 0;
    else if (status.HiChByte <= highestHiChByte)
        number += status.HiChByte * numbersPerByte;
    return state().BoardPositionTable.has(number) && state().BoardPositionTable[number] == channel;
}

bool isExternal(Mode mode)
{
    return mode == Mode::ExternalCharge || mode == Mode::ExternalDischarge;
}

// Relies on the order of the Mode values: whatever lies between Charge and ExternalDischarge
// counts as measuring.
bool measuresCurrent(Mode mode)
{
    return (mode >= Mode::Charge && mode <= Mode::ExternalDischarge) || mode == Mode::ScanCharge
           || mode == Mode::ScanDischarge;
}

std::optional<float> finite(float value)
{
    return std::isfinite(value) ? std::optional(value) : std::nullopt;
}

std::optional<float> charge(qint64 ticks, const CounterScales &scales)
{
    // Ticks are brought to the range and rounded to a whole number first: 1001 ticks at a ratio of
    // 4 give 250. Double keeps large counts more exact than float would.
    const double ranged = std::nearbyint(double(ticks) / scales.rangeRatio) * fixedValue(1);
    return finite(RawToCapacity(ranged, scales.fullScale, scales.tFactor, scales.mass));
}

std::optional<float> energy(formats::ChargeAndEnergy counters, const CounterScales &scales)
{
    const auto [low, high] = energyIn(counters, settings().SystemType);
    return dll::RetWattHr2(&low, &high, &scales.rangeRatio, &scales.fullScale, &scales.span, &scales.tFactor,
                           &scales.mass);
}

// The full scale comes from the limit of the direction: charging modes use the charge limit, while
// discharging ones, rest, suspension and the end use the discharge limit, both divided by the full
// scale of the range. The external modes have limits of their own, which are not divided. Other
// modes give nothing.
std::optional<float> fullScaleIn(Mode mode, int channel)
{
    switch (mode) {
    case Mode::Charge:
    case Mode::PulseCharge:
    case Mode::ScanCharge:
        return state().chParms[channel].chg.Imax / GetRangeFullScale(channel);
    case Mode::Discharge:
    case Mode::PulseDischarge:
    case Mode::ScanDischarge:
    case Mode::Rest:
    case Mode::Suspended:
    case Mode::EndOfProcedure:
        return state().chParms[channel].dis.Imax / GetRangeFullScale(channel);
    case Mode::ExternalCharge:
        return float(state().extParams[channel].ECCmax);
    case Mode::ExternalDischarge:
        return float(state().extParams[channel].ELCmax);
    default:
        return std::nullopt;
    }
}

void addCounters(PeekValues &values, int channel, const CounterScales &scales)
{
    const records::VBchInfoType &status = state().status[channel];
    const records::CountedModes modes = countedModes(status, state().positions[channel]);
    // A mode without a full scale counts with 0, so its counters come out of the same path as the
    // others.
    const auto scalesIn = [&](Mode mode) {
        CounterScales result = scales;
        result.fullScale = fullScaleIn(mode, channel).value_or(0);
        return result;
    };
    // The check below adds the three full scales: a NaN or an infinity in any of them spoils the
    // sum, so one test covers all. A ratio or mass of zero is refused there too, and the counter
    // values then stay empty.
    const CounterScales all = scalesIn(modes.total), present = scalesIn(modes.halfCycle),
                        last = scalesIn(modes.lastHalfCycle);
    // The engine would report each of these as an event, every second.
    if (!std::isnormal(scales.rangeRatio) || !std::isnormal(scales.mass)
        || !finite((all.fullScale + present.fullScale + last.fullScale) * scales.span))
        return;
    // Only the total has a zero point taken off; the half-cycle counters are used as they stand.
    const formats::ChargeAndEnergy total = withoutZeroPoint(formats::countersOf(status));
    values.peekMAmpHr = charge(total.amp_ticks, all);
    values.peekHC = charge(status.hc_amp_ticks, present);
    values.peekLHC = charge(status.Lhc_amp_ticks, last);
    values.PeekMwattHr = energy(total, all);
    values.PeekHCwatt =
        energy({status.hc_amp_ticks, {quint64(status.hc_watt_ticks), status.EXT_HC_WATT_TICKS}}, present);
    values.PeekLHCwatt =
        energy({status.Lhc_amp_ticks, {quint64(status.Lhc_watt_ticks), status.EXT_LAST_HC_WATT}}, last);
}

// Takes an index from 0 over all boards: 130 is input 2 of board 1, which is then split into panel
// and place. An absent board gives three blanks, so the width stays the same.
QString unitOfInput(int index)
{
    const int board = index / auxInputsPerBoard;
    if (!state().auxBoards.has(board))
        return "   ";
    const auto &panel =
        state().auxBoards[board].Panel[index % auxInputsPerBoard / records::auxInputsPerPanel];
    return platform::narrowFieldText(panel.Input[index % records::auxInputsPerPanel].RGE.engUnit)
        .replace(u'\0', u' ');
}

} // namespace

std::optional<float> currentFullScale(int channel)
{
    return fullScaleIn(modeOf(state().status[channel]), channel);
}

PeekValues channelValues(int channel)
{
    const records::VBchInfoType &status = state().status[channel];
    const float mass = state().positions[channel].Mass;
    const Mode mode = modeOf(status);
    const float fullScale = currentFullScale(channel).value_or(0);
    PeekValues values{.peekCycle = Low24Bits(status.cycle),
                      .peekStep = status.Step + 1,
                      .peekI = measuresCurrent(mode) ? finite(RawToValue(status.current, fullScale))
                                                     : std::nullopt,
                      .peekV = channelVoltage(channel)};
    // Beyond this point the board's tick data are needed. Without the board, the caller gets
    // cycle, step, current and voltage; time, factor and counters stay empty.
    if (!state().boards.has(state().extParams[channel].BrdNr))
        return values;

    const float tFactor =
        tickFactor(settings().SystemType, boardOf(channel).minorTic, boardOf(channel).activeChan);
    values.tFactor = tFactor;
    values.peekT = fixedValue(status.test_time) * tFactor * 100;
    // The external modes take a ratio of 1 in place of the channel's range ratio.
    addCounters(values, channel,
                {.rangeRatio = isExternal(countedMode(status)) ? 1 : GetRangeRatio(channel),
                 .span = state().chParms[channel].maxV - state().chParms[channel].minV,
                 .tFactor = tFactor,
                 .mass = mass == 0 ? 1 : mass});
    return values;
}

std::optional<PeekValues> peek_values(int chanNr)
{
    // The order matters: the tables in isOwnStatus may be indexed only once the number is known to
    // be in range.
    if (chanNr < 0 || chanNr >= channelCount() || !isOwnStatus(chanNr))
        return std::nullopt;
    return channelValues(chanNr);
}

std::vector<AuxInput> auxInputsOf(int channel)
{
    int count = 0;
    for (int kind = 0; kind < records::panelKinds; ++kind)
        count += dll::AuxAssignmentNrInput(channel, kind);
    std::vector<AuxInput> inputs;
    for (int index = 0; index < count; ++index) {
        // Numbers start at 1. The first one below that ends the list, even if the count over all
        // panel kinds promised more.
        const int number = dll::AuxAssignmentAbsAuxPos(channel, index);
        if (number <= 0)
            break;
        inputs.push_back({number, unitOfInput(number - 1)});
    }
    return inputs;
}

std::optional<float> auxValueOf(int channel, int index)
{
    // The auxiliary boards follow the channel controllers in the series of board numbers. With
    // four controllers, input number 130 becomes 129, lies on auxiliary board 1 and is looked up
    // as board 5.
    const int input = dll::AuxAssignmentAbsAuxPos(channel, index) - 1;
    const bool isLost =
        dll::BoardStatusFailed(settings().Channel_Controller_Boards + input / auxInputsPerBoard) != 0;
    return isLost ? std::nullopt : std::optional(dll::GetAuxValueRel(channel, index));
}

} // namespace frontend
