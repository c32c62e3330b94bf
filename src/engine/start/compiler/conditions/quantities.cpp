/*
 * Turns the value of one end or report condition into the number stored in the board's record.
 * encodeQuantity passes the condition to valueOf, which picks a conversion by the condition's kind
 * and supplies the full scales of its side. A conversion yields an i64 or a refusal. The record is
 * also a second output: auto-range currents change Er.SType, and split energies fill a word of
 * Er.WorkArea.
 */
#include "engine/start/compiler/conditions/quantities.h"

#include "engine/base/values/counters.h"
#include "engine/start/compiler/step/codes.h"
#include "platform/texts/numbers.h"

namespace engine::start {
namespace {

using namespace records;
using namespace CompileEvent;
using link::isOneOf;

constexpr double hundredthsPerHour = 360000;

struct Scales {
    PowerScale step;        // of the step's range
    double FullScaleRange1; // what boards with ranges count charge and energy in
    bool ownExternalScale;  // an external charger with its own sensors
};

Scales scalesOf(const StepCompileContext &context, Side side)
{
    const CompileTarget &target = context.target;
    const TVBExtParam &ext = target.ext;
    // Other steps are scaled by the tester's own channel, external ones by the limits in
    // target.ext. Bit 0 of Flags counts on the charge side alone, so an external discharge goes
    // through powerScaleOf even when it is set.
    if (!context.is(StepKind::ExternalCharge, StepKind::ExternalDischarge))
        return {powerScaleOf(target, context.fullScale(side)),
                target.parameters(side).Imax / target.rangeRatio(1), false};

    const double largest = side == Side::Charge ? ext.ECCmax : ext.ELCmax;
    const bool own = side == Side::Charge && (ext.Flags & 1);
    return {own ? PowerScale{largest, ext.ECCmaxV, double(ext.ECCmaxV) - ext.ECCminV}
                : powerScaleOf(target, largest),
            largest / target.rangeRatio(fullRangeCode), own};
}

// The record holds codes with their sign extended.
template<typename Code>
Refusable<i64> stored(const Refusable<Code> &code, int event)
{
    // The signed type of the same width keeps negative codes negative: a 16-bit 0xFFFE becomes -2,
    // where widening it directly would give 65534.
    return code ? Refusable<i64>(std::make_signed_t<Code>(*code)) : refusal(code.error(), event);
}

tl::unexpected<Refusal> uncountable()
{
    return refusal("An end or report value lies beyond what the board can count.");
}

Refusable<i64> whole(double value)
{
    const std::optional<i64> rounded = platform::roundTo<i64>(value);
    return rounded ? Refusable<i64>(*rounded) : uncountable();
}

Refusable<i64> timeValue(const StepCompileContext &context, const Condition &condition)
{
    constexpr double timeUnitsPerMs = timeUnitsPerSecond / 1000;
    const CompileTarget &target = context.target;
    const double time = timeIn(condition.text);
    const double ticks = ticksOf(context, time);
    const int shortestMs = condition.isEnd ? target.settings.T5MinStepTime : target.settings.T5MinRepTime;
    // The fraction of a second is dropped first: 120 s and 120.4 s pass, while 90 s leaves 30 and
    // is refused.
    const bool inMinutes = std::fmod(std::trunc(time / timeUnitsPerSecond), 60) == 0;
    // The first comparison is negated so that a NaN is refused along with zero. The cast to i64
    // further down relies on these range checks.
    return firstBroken({{!(ticks > 0), TimeBelowOneTick},
                        {ticks > std::numeric_limits<i32>::max(), TimeTooLong},
                        {target.isSystem(1, 2) && !inMinutes, TimeNotInMinutes}})
        .and_then([&]() -> Refusable<i64> {
            if (target.isSystem(5) && time < shortestMs * timeUnitsPerMs)
                return tl::unexpected(
                    Refusal{.events = {condition.isEnd ? StepTimeTooShort : ReportTimeTooShort},
                            .detail = shortestMs});
            return i64(ticks);
        });
}

Refusable<i64> currentValue(const StepCompileContext &context, const Scales &scales, double current,
                            dlERParam &Er)
{
    const double fullScale = scales.step.fullScale;
    // Replaced before the sign check, so any current that a rest step states, even a negative one,
    // becomes the full scale.
    if (context.is(StepKind::Rest))
        current = fullScale;
    if (current < 0 && !context.is(StepKind::Scan))
        return negative("current", EndCurrent);
    if (scales.ownExternalScale)
        return ExtCurrentToCode(context, current, fullScale);
    if (!context.AutoRange())
        return stored(CurrentToCode(context, current, fullScale), EndCurrent);
    Er.SType = EndKind::AutoRangeCurrent;
    return stored(ExtCurrentToCode(context, current, fullScale), EndCurrent);
}

Refusable<i64> voltageValue(const StepCompileContext &context, const Condition &condition, double voltage)
{
    // Reports and the operators after AtMost, such as Plus and Minus, state a change rather than a
    // level. With a minV of 2 V, a change of 0.5 V is converted as 2.5 V, but an "at least 0.5 V"
    // end as 0.5 V.
    const bool isDifference = !condition.isEnd || condition.oper > Operator::AtMost;
    return stored(VoltageToCode(context, voltage + (isDifference ? context.target.channel.minV : 0)),
                  EndVoltage);
}

Refusable<i64> chargeValue(const StepCompileContext &context, const Scales &scales, double ampHours)
{
    const double fullScale = context.target.isBoard(0, 4) ? scales.step.fullScale : scales.FullScaleRange1;
    // 1 Ah at a full scale of 5 A lasts 360000 / 5 = 72000 hundredths of a second, so with a
    // TickLength of 1 the result is 72000 times largestCode16.
    return whole(ampHours * largestCode16 * hundredthsPerHour / fullScale / context.TickLength);
}

Refusable<i64> energyValue(const StepCompileContext &context, const Scales &scales, double wattHours,
                           dlERParam &Er)
{
    constexpr int highWord = 7;
    const PowerScale &scale = scales.step;
    if (scales.ownExternalScale || context.target.isBoard(0, 4))
        return whole(wattHours / scale.fullScale / scale.span * largestCode32 * hundredthsPerHour
                     / context.TickLength);
    if (wattHours < 0 || !(scales.FullScaleRange1 * scale.span > 0))
        return uncountable();
    const auto ticks =
        base::WattHoursToTicks(context.TickLength, scales.FullScaleRange1, scale.span, wattHours);
    // The count is split: the low part is returned for Er.Value and the high part goes here, so
    // neither is complete alone. Pulse ends use the same word as PulseWord::OnTimeShare.
    Er.WorkArea[highWord] = ticks.high;
    return i64(ticks.low);
}

// A multiple of an earlier count, with 8 binary places.
Refusable<i64> multipleValue(double multiple)
{
    constexpr i64 beyondLargest = 655350000;
    // 1.5 becomes 384 and 255 becomes 65280. Anything above, such as 255.5, gets the one fixed
    // count instead of a refusal.
    return multiple > 255 ? beyondLargest : whole(multiple * 256);
}

// The board compares plain counts. The last half cycle went the other way, whose full count is another
// current.
Refusable<i64> multipleOfLastHalfCycle(const StepCompileContext &context, Side side, double multiple)
{
    using namespace StepKind;
    const auto fullCount = [&](Side each) { return double(context.target.parameters(each).Imax); };
    const double own = fullCount(side);
    const double other = fullCount(side == Side::Charge ? Side::Discharge : Side::Charge);
    if (!context.is(Charge, Discharge, ChargeFunction, DischargeFunction, SmbCharge)
        || !(own > 0 && other > 0))
        return multipleValue(multiple);
    // If the other Imax is 10 and the own one 5, a multiple of 1.5 becomes 3 and is stored as 768.
    // The ceiling of 255 applies after this scaling, so 200 already exceeds it.
    return multipleValue(multiple * other / own).map([&](i64 value) {
        return multiple > 0 ? std::max<i64>(value, 1) : value; // 0 would end the step at once
    });
}

Refusable<i64> rateValue(const Refusable<u16> &code, int event)
{
    // The sign is restored before multiplying: a 16-bit code of 0xFFFF gives -10000, not
    // 655350000.
    return stored(code, event).map([](i64 value) { return value * 10000; });
}

Refusable<i64> valueOf(const StepCompileContext &context, const Condition &condition, double value,
                       dlERParam &Er)
{
    using namespace EndKind;
    const int kind = condition.kind;
    const Scales scales = scalesOf(context, condition.side);
    if (isOneOf(kind, StepTime, TestTime, HalfCycleTime))
        return timeValue(context, condition);
    if (kind == CycleNumber)
        return whole(value);
    if (kind == Current)
        return currentValue(context, scales, value, Er);
    if (kind == Voltage)
        return voltageValue(context, condition, value);
    if (kind == Power)
        return stored(PowerToCode(context, value, scales.step), EndPower);
    if (kind == Resistance)
        return stored(ResistanceToCode(value, scales.step), EndResistance);
    if (isOneOf(kind, AmpHours, HalfCycleAmpHours, FirstHalfCycleAmpHours))
        return chargeValue(context, scales, value);
    if (isOneOf(kind, WattHours, HalfCycleWattHours, FirstHalfCycleWattHours))
        return energyValue(context, scales, value, Er);
    if (isOneOf(kind, LastHalfCycleAmpHours, LastHalfCycleWattHours))
        return multipleOfLastHalfCycle(context, condition.side, value);
    if (isOneOf(kind, PreviousAmpHours, PreviousWattHours, AmpHoursPrevious))
        return multipleValue(value);
    if (kind == VoltsPerHour)
        return rateValue(VoltageToCode(context, value * 8192 / 36e8), EndVoltageRate);
    if (kind == MilliampsPerHour)
        return rateValue(CurrentToCode(context, value * 8192 / 36e7, scales.step.fullScale), EndCurrentRate);
    return 0;
}

} // namespace

double ticksOf(const StepCompileContext &context, double time)
{
    // In the default rounding mode ties go to the even number, so half a tick becomes 0. The
    // result stays a double so that timeValue can check its range before casting.
    return std::nearbyint(context.target.ticksIn(time));
}

Refusable<void> encodeQuantity(const StepCompileContext &context, const Condition &condition, double value,
                               dlERParam &Er)
{
    // A refusal leaves Er.Value alone, but a refused auto-range current has already changed
    // Er.SType.
    return valueOf(context, condition, value, Er).map([&](i64 scaled) { Er.Value = scaled; });
}

} // namespace engine::start
