/*
 * Turns a step's main value and its first three limits into the codes of its record. Each entry is
 * read, held against the safe value of its side and scaled to the channel's full scale; in
 * automatic range it is scaled again for each range into a separate set of codes. That set is
 * appended to the end area only after all entries have succeeded, so the ends must be compiled
 * later to follow it. The first failure stops the work, and an unsafe or unencodable value is
 * refused with the event for its side and mode.
 */
#include "engine/start/compiler/setpoints.h"

#include "engine/start/compiler/codes.h"

namespace engine::start {
namespace {

using namespace records;
using namespace CompileEvent;

constexpr int encodedLimits = 3;

struct Setpoint {
    LimitMode mode;
    double value;
};

struct ModeEvents {
    int unsafe;
    int unencodable;
};

ModeEvents eventsOf(Side side, LimitMode mode)
{
    // Indexed by LimitMode, so the rows must keep its order: none, current, voltage, power,
    // resistance. The 0 for resistance isn't used, because isSafe sets no bound for that mode.
    constexpr ModeEvents charge[] = {{},
                                     {ChargeCurrentUnsafe, ChargeCurrent},
                                     {ChargeVoltageUnsafe, ChargeVoltage},
                                     {ChargePowerUnsafe, ChargePower},
                                     {0, ChargeResistance}};
    constexpr ModeEvents discharge[] = {{},
                                        {DischargeCurrentUnsafe, DischargeCurrent},
                                        {DischargeVoltageUnsafe, DischargeVoltage},
                                        {DischargePowerUnsafe, DischargePower},
                                        {0, DischargeResistance}};
    return (side == Side::Charge ? charge : discharge)[int(mode)];
}

bool isSafe(const CdParm &safe, Side side, Setpoint setpoint)
{
    // The safe values have single precision: 4.2 V must pass a safe voltage of 4.2 V.
    const float value = float(setpoint.value);
    switch (setpoint.mode) {
    case LimitMode::Current:
        return value <= safe.Ilim;
    case LimitMode::Voltage:
        // On discharge the voltage is a floor: with a Vsafe of 2.5 V, 2.7 V passes and 2.4 V
        // doesn't.
        return side == Side::Charge ? value <= safe.Vsafe : value >= safe.Vsafe;
    case LimitMode::Power:
        return value <= safe.Plim;
    default:
        return true;
    }
}

Refusable<void> enterCode(const StepCompileContext &context, Setpoint setpoint, double fullScale,
                          dlAlgParam &codes)
{
    switch (setpoint.mode) {
    case LimitMode::Current:
        return CurrentToCode(context, setpoint.value, fullScale).map([&](u16 code) { codes.ILim = code; });
    case LimitMode::Voltage:
        return VoltageToCode(context, setpoint.value).map([&](u16 code) { codes.VLim = code; });
    case LimitMode::Power:
        return PowerToCode(context, setpoint.value, fullScale).map([&](u32 code) { codes.PLim = code; });
    case LimitMode::Resistance:
        return ResistanceToCode(context, setpoint.value, fullScale).map([&](u32 code) { codes.RLim = code; });
    default:
        return {};
    }
}

using RangeCodes = std::array<dlAlgParam, rangeCount>;

Refusable<void> encodeSetpoint(StepCompileContext &context, Side side, Setpoint setpoint, RangeCodes &ranges)
{
    const CdParm parameters = context.parameters(side);
    const ModeEvents events = eventsOf(side, setpoint.mode);
    if (!isSafe(parameters, side, setpoint))
        return refusal(events.unsafe);

    Refusable<void> result = enterCode(context, setpoint, context.fullScale(side), context.StepAlg);
    // Range 1 goes to index 0. A failed code ends the loop at once, so a later range can't
    // overwrite its error.
    for (int range = 1; result && context.AutoRange() && range <= rangeCount; ++range) {
        const double fullScale = double(parameters.Imax) / float(context.rangeRatio(range));
        result = enterCode(context, setpoint, fullScale, ranges[range - 1]);
    }
    return result ? result : refusal(result.error(), events.unencodable);
}

PerRangeBlock perRangeBlock(const RangeCodes &ranges)
{
    // Zeroes Spare too; the loop then regroups the codes from one record per range to one array
    // per quantity.
    PerRangeBlock block{};
    for (int index = 0; index < rangeCount; ++index) {
        block.ILim[index] = ranges[index].ILim;
        block.VLim[index] = ranges[index].VLim;
        block.PLim[index] = ranges[index].PLim;
        block.RLim[index] = ranges[index].RLim;
    }
    return block;
}

} // namespace

Refusable<void> encodeSetpoints(StepCompileContext &context, Side side)
{
    const StepParam &step = context.Step;
    const std::array<LimitParam, 1 + encodedLimits> entries = {LimitParam{step.Mode, step.Value},
                                                               step.Limit[0], step.Limit[1], step.Limit[2]};
    RangeCodes ranges;
    // Limits that the step doesn't use must keep the caller's codes for none in each range, so
    // this copy is taken before any entry is encoded.
    ranges.fill(context.StepAlg);
    // Two entries of the same mode share one field, so the later one wins.
    for (const LimitParam &entry : entries) {
        const Refusable<void> encoded = context.value(entry.Value).and_then([&](double value) {
            return encodeSetpoint(context, side, {LimitModeIndex(entry.Mode), value}, ranges);
        });
        if (!encoded)
            return encoded;
    }
    if (context.AutoRange())
        context.AppendToEndArea(perRangeBlock(ranges));
    return {};
}

} // namespace engine::start
