/*
 * Makes the full set of measurements from one status record. Charge and energy are kept three
 * times, as total, half cycle and last half cycle, and each may have been counted in another mode,
 * so each gets its own scale from counterScalesOf. The zero point is taken off the total only. All
 * parts share the range from bits 0 and 1 of MRBstate and the tick length of the channel's board.
 */
#include "engine/link/readings/measurements.h"

#include "engine/api/link.h"
#include "engine/base/state/shared.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/frame.h"
#include "formats/waveform/zeropoint.h"
#include "records/channel.h"
#include "records/countedmodes.h"
#include "records/readings.h"
#include "records/status.h"
#include "records/system.h"

namespace engine::link {
namespace {

constexpr double fullScaleCount = 65535;
constexpr double secondsPerHour = 3600;

// The two bits limit the result to 1 to 4: 3 gives range 1 and 0 gives range 4.
int rangeOf(const VBchInfoType &status)
{
    return 4 - (status.MRBstate & 3);
}

// The amperes in whose full counts charge and energy are kept.
struct CounterScales {
    float total, halfCycle, lastHalfCycle;
};

CounterScales counterScalesOf(int channel, const VBchInfoType &status)
{
    // Zero scales make every charge of an idle channel 0, whatever its counters hold.
    if (modeOf(status) == Mode::Idle)
        return {};
    const auto scaleOf = [&](Mode mode) {
        // The board has multiplied its counts by RangeRatio. Dividing the scale by it undoes this
        // once for all counts: 0.5 A at a ratio of 10 becomes 0.05 A.
        return StatusValueScale(channel, rangeOf(status), mode) / RangeRatio(channel, rangeOf(status), mode);
    };
    const records::CountedModes modes = countedModes(status, base::shared().positions[channel]);
    return {scaleOf(modes.total), scaleOf(modes.halfCycle), scaleOf(modes.lastHalfCycle)};
}

} // namespace

// Idle has to be caught here, as StatusValueScale would give it the discharge scale.
// measureChannel's current is thereby 0 in that mode.
float measuredFullScale(int channel, const VBchInfoType &status)
{
    return modeOf(status) == Mode::Idle ? 0 : StatusValueScale(channel, rangeOf(status), status);
}

records::ChannelMeasurements measureChannel(int channel, const VBchInfoType &status)
{
    const float tick = ChannelTickSeconds(channel);
    const float fullScale = measuredFullScale(channel, status);
    const CounterScales scales = counterScalesOf(channel, status);
    // The volts that a full voltage count spans.
    const float span = base::shared().chParms[channel].maxV - base::shared().chParms[channel].minV;
    const formats::ChargeAndEnergy total = withoutZeroPoint(formats::countersOf(status));

    const auto ampHours = [&](qint64 ticks, float scale) {
        // The count is made a double before it is multiplied, since a float would lose the low
        // digits of a large one.
        return float(double(ticks) * scale / fullScaleCount / secondsPerHour * tick);
    };
    // Energy counts are wider than one number that RetWattHr2 takes, so energyIn divides them in
    // two as the system type needs. The arguments go by address, hence a variable for the factor
    // 1.
    const auto wattHours = [&](formats::ChargeAndEnergy counters, float scale) {
        const auto [low, high] = energyIn(counters, base::settings().SystemType);
        const float one = 1;
        return RetWattHr2(&low, &high, &one, &scale, &span, &tick, &one) * 100;
    };
    // The mask keeps the alarm inputs out of the cycle: 0x0100002A gives 42. The half-cycle
    // energies join a counter with its extension field, and go in as counted, without a zero
    // point.
    return {.Mode = quint8(modeOf(status)),
            .RF2 = status.RF2,
            .Cycle = status.cycle & cycleMask,
            .Step = status.Step,
            .TestTime = float(double(status.test_time) * tick),
            .StepTime = float(double(status.step_time) * tick),
            .Voltage = float(ChannelVoltage(channel, status)),
            .Current = float(status.current / fullScaleCount * fullScale),
            .Capacity = ampHours(total.amp_ticks, scales.total),
            .HalfCycleCapacity = ampHours(status.hc_amp_ticks, scales.halfCycle),
            .LastHalfCycleCapacity = ampHours(status.Lhc_amp_ticks, scales.lastHalfCycle),
            .Energy = wattHours(total, scales.total),
            .HalfCycleEnergy =
                wattHours({status.hc_amp_ticks, {quint64(status.hc_watt_ticks), status.EXT_HC_WATT_TICKS}},
                          scales.halfCycle),
            .LastHalfCycleEnergy =
                wattHours({status.Lhc_amp_ticks, {quint64(status.Lhc_watt_ticks), status.EXT_LAST_HC_WATT}},
                          scales.lastHalfCycle),
            .TickSeconds = tick};
}

} // namespace engine::link
