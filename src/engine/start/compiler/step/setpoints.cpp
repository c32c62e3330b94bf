/*
 * Turns a step's set point and its limits from text into the codes that the board works with.
 * encodeSetpoints goes through the value and three limits; encodeSetpoint checks each against the
 * channel's safe values and its sign, then has enterCode write the field of its mode in StepAlg.
 * StepRangeRatio and the range code must be final by then, as they fix the scale. With an
 * automatic range the same entries are also encoded once per range, and these codes go to the
 * step's end area as one block. The first refusal ends the work and may leave StepAlg partly
 * filled.
 */
#include "engine/start/compiler/step/setpoints.h"

#include "engine/start/compiler/step/codes.h"
#include "metrology/calblock.h"
#include "platform/texts/numbers.h"

namespace engine::start {
namespace {

using namespace records;
using namespace CompileEvent;

constexpr int encodedLimits = 3;

// The value is in the unit of its mode. isLimit matters for scans, where the sign of the set point
// has a meaning that the sign of a limit doesn't have.
struct Setpoint {
    LimitMode mode;
    double value;
    bool isLimit;
};

struct ModeEvents {
    int unsafe;
    int unencodable;
};

// The rows follow the numbers of LimitMode, so both tables must change with it. Resistance has no
// event for unsafe because isSafe accepts any resistance.
ModeEvents eventsOf(Side side, LimitMode mode)
{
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
        // The safe voltage is an upper bound for a charge and a lower one for a discharge; the
        // bound itself is accepted.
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
    // Current, power and resistance depend on the full scale passed in, voltage doesn't. As each
    // mode has its own field, a current and its voltage limit stand side by side, and a later
    // entry of the same mode replaces the earlier one.
    const PowerScale scale = powerScaleOf(context.target, fullScale);
    switch (setpoint.mode) {
    case LimitMode::Current:
        return CurrentToCode(context, setpoint.value, fullScale).map([&](u16 code) { codes.ILim = code; });
    case LimitMode::Voltage:
        return VoltageToCode(context, setpoint.value).map([&](u16 code) { codes.VLim = code; });
    case LimitMode::Power:
        return PowerToCode(context, setpoint.value, scale).map([&](u32 code) { codes.PLim = code; });
    case LimitMode::Resistance:
        return ResistanceToCode(setpoint.value, scale).map([&](u32 code) { codes.RLim = code; });
    default:
        return {};
    }
}

// Finds the raw code that slope and offset turn into the wanted one: code 30100 with offset 100
// and slope 1.5 gives 20000. A slope of 0 yields infinity or NaN, which must be refused before the
// clamp and the cast. Results outside 16 bits are clamped to the nearest end.
Refusable<u16> calibrated(double code, double slope, double offset)
{
    const double raw = std::nearbyint((code - offset) / slope);
    if (!std::isfinite(raw))
        return refusal("The channel is not calibrated.");
    return u16(std::clamp<double>(raw, 0, largestCode16));
}

// The boards of system type 5 don't apply the calibration themselves.
Refusable<void> calibrate(const CompileTarget &target, Side side, LimitMode mode, dlAlgParam &codes)
{
    const CdParm own = target.parameters(side);
    if (mode == LimitMode::Voltage)
        return calibrated(codes.VLim, own.Vslope, own.Voffset).map([&](u16 code) { codes.VLim = code; });
    if (mode != LimitMode::Current)
        return {};

    // chooseRange holds system type 5 to range 4, so one slope and offset serve for the current.
    // Combined channels share it: slopes of 1.00 and 1.02 average to 1.01, while offsets of 10 and
    // 20 add up to 30.
    double slope = own.Islope3, offset = own.Ioffset3;
    if (target.isCombined) {
        const CdParm next = side == Side::Charge ? target.nextChannel.chg : target.nextChannel.dis;
        slope = (slope + next.Islope3) / 2;
        offset += next.Ioffset3;
    }
    return calibrated(codes.ILim, slope, offset).map([&](u16 code) { codes.ILim = code; });
}

// An external supply that is given a number of pulses; the step's range says which of two.
Refusable<void> encodePulseCount(StepCompileContext &context)
{
    constexpr u16 typeWord = 0x0500 | StepKind::ExternalCharge;
    constexpr u8 secondSupply = 0x80, commandBits = 0x60;
    const StepParam &step = context.Step;
    if (step.Range != '1' && step.Range != '2')
        return refusal(SupplyNumber);

    const i64 count = platform::roundTo(numberIn(step.Value)).value_or(0);
    // A count of 1000 is 00 03 E8; for the second supply the high byte becomes E0, for the first
    // 60. Bits 16 to 20 of the count are the highest that the command bits and the supply bit
    // leave free.
    const u8 high = u8((count >> 16 & ~secondSupply) | (step.Range == '2' ? secondSupply : 0) | commandBits);
    const std::array<u8, 6> twice = {high, u8(count >> 8), u8(count), high, u8(count >> 8), u8(count)};
    const TVBExtParam &ext = context.target.ext;
    // The slope is held as a fraction of 2 in 16 bits: 1.0 becomes 32768.
    const u16 slope = u16(platform::roundTo(ext.EPCslope / 2.0 * 65536).value_or(0));

    dlAlgParam &codes = context.StepAlg;
    codes.SType = typeWord;
    // The six bytes run on through two fields, the first two in VLim and the other four in PLim.
    codes.VLim = platform::valueAt<u16>(platform::bytesOf(twice));
    codes.PLim = platform::valueAt<u32>(platform::bytesOf(twice), sizeof codes.VLim);
    codes.RLim = u32(slope) << 16 | metrology::ToHalfSignedWord(ext.EPCoffset);
    return {};
}

using RangeCodes = std::array<dlAlgParam, rangeCount>;

// The sign of a scan's set point is its direction.
bool isNegative(const StepCompileContext &context, Setpoint setpoint)
{
    if (setpoint.value >= 0 || (context.is(StepKind::Scan) && !setpoint.isLimit))
        return false;
    // A computed power may be negative. Voltage and resistance aren't judged by their sign here.
    return setpoint.mode == LimitMode::Current
           || (setpoint.mode == LimitMode::Power && !context.isComputed());
}

Refusable<void> encodeSetpoint(StepCompileContext &context, Side side, Setpoint setpoint, RangeCodes &ranges)
{
    constexpr int lowestVoltageCodeOnType6 = 3932; // 6 % of the scale
    const CompileTarget &target = context.target;
    // Blank limits of a step with a pulse count come here too; the encoding reads nothing that it
    // has written, so repeating it changes nothing.
    if (setpoint.mode == LimitMode::None)
        return side == Side::Charge && textOf(context.Step.Mode) == pulseCountMode ? encodePulseCount(context)
                                                                                   : Refusable<void>();
    if (context.is(StepKind::Scan) && setpoint.mode == LimitMode::Voltage) {
        // A scan gets the end of the scale as its voltage: 0 for a negative value, the top code
        // otherwise.
        context.StepAlg.VLim = setpoint.value < 0 ? 0 : largestCode16; // where the scan is heading
        return {};
    }

    const CdParm parameters = target.parameters(side);
    const ModeEvents events = eventsOf(side, setpoint.mode);
    if (!isSafe(parameters, side, setpoint))
        return refusal(events.unsafe);
    if (isNegative(context, setpoint))
        return negative(setpoint.mode == LimitMode::Power ? "power" : "current", events.unencodable);

    Refusable<void> result = enterCode(context, setpoint, context.fullScale(side), context.StepAlg);
    // With Imax 100 A and a ratio of 10, range 1 is encoded for a full scale of 10 A, so 5 A is
    // half of it there but 5 % in the full range.
    for (int range = 1; result && context.AutoRange() && range <= rangeCount; ++range) {
        const double ratio = std::max(target.rangeRatio(range), 1.0); // 0 for a range that the board lacks
        const double fullScale = double(parameters.Imax) / float(ratio);
        result = enterCode(context, setpoint, fullScale, ranges[range - 1]);
    }
    // Touches just the field of this mode, so an earlier entry isn't calibrated twice. The
    // per-range codes need none, as chooseRange refuses an automatic range on system type 5.
    if (result && target.isSystem(5))
        result = calibrate(target, side, setpoint.mode, context.StepAlg);
    if (!result)
        return refusal(result.error(), events.unencodable);

    // A code of 0 is accepted; codes from 1 to 3931 are refused.
    const u16 voltage = context.StepAlg.VLim;
    return refuseIf(target.isSystem(6) && setpoint.mode == LimitMode::Voltage && voltage > 0
                        && voltage < lowestVoltageCodeOnType6,
                    VoltageBelow6Percent);
}

// Regroups the codes from one record per range to one array per field; index 0 is range 1.
PerRangeBlock perRangeBlock(const RangeCodes &ranges)
{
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

Refusable<void> encodeSetpoints(StepCompileContext &context, Side side, Setpoints which)
{
    const StepParam &step = context.Step;
    const std::array<LimitParam, 1 + encodedLimits> entries = {LimitParam{step.Mode, step.Value},
                                                               step.Limit[0], step.Limit[1], step.Limit[2]};
    RangeCodes ranges;
    // Fields that no entry sets keep what StepAlg held before, so its presets must be in place by
    // now.
    ranges.fill(context.StepAlg);
    for (const LimitParam &entry : entries) {
        // Compares addresses, so the loop has to go by reference: a copy would make the step's own
        // value a limit.
        const bool isLimit = &entry != &entries.front();
        if (isLimit && which == Setpoints::ValueOnly)
            break;
        const Refusable<void> encoded = context.value(entry.Value).and_then([&](double value) {
            return encodeSetpoint(context, side, {LimitModeIndex(entry.Mode), value, isLimit}, ranges);
        });
        if (!encoded)
            return encoded;
    }
    if (context.AutoRange() && which == Setpoints::WithRangeCodes)
        context.AppendToEndArea(perRangeBlock(ranges));
    return {};
}

} // namespace engine::start
