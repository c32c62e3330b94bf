/*
 * Scales currents, voltages, powers and resistances to the whole numbers that a board takes for
 * them. Currents and powers above full scale go through overRange, where automatic range turns the
 * excess into the largest code, while a voltage outside the channel's limits is refused in any
 * range. Comparisons with those limits allow for single precision, so a value typed exactly at a
 * limit passes.
 */
#include "engine/start/compiler/step/codes.h"

#include "platform/texts/numbers.h"

namespace engine::start {
namespace {

using namespace records;

bool isScale(double fullScale)
{
    return fullScale > 0 && std::isfinite(fullScale);
}

// A channel's limits have single precision, in which 0.7 A lies a little below 0.7.
bool isAbove(double value, double limit)
{
    constexpr double tolerance = 4 * std::numeric_limits<float>::epsilon();
    return value > limit + std::abs(limit) * tolerance;
}

template<typename Code>
Refusable<Code> overRange(const StepCompileContext &context, Code largest, int event)
{
    return context.AutoRange() ? Refusable<Code>(largest) : refusal(event);
}

Refusable<i64> scaledCurrent(const StepCompileContext &context, double current, double fullScale, double unit,
                             i64 largest)
{
    if (!isScale(fullScale) || !isScale(unit))
        return refusal(CompileEvent::NoCurrentSettings);
    if (isAbove(current, fullScale))
        return overRange(context, largest, CompileEvent::CurrentAboveCapacity);
    // Clamping keeps a current that passed only by the tolerance from being coded beyond full
    // scale.
    return platform::roundTo(std::min(current, fullScale) / unit * largestCode16).value_or(0);
}

} // namespace

PowerScale powerScaleOf(const CompileTarget &target, double fullScale)
{
    return {fullScale, target.channel.maxV, target.voltageSpan()};
}

Refusable<u16> CurrentToCode(const StepCompileContext &context, double current, double fullScale)
{
    // Negative codes wrap: -1 A at a full scale of 5 A is -13107, which becomes 52429.
    return scaledCurrent(context, current, fullScale, fullScale, largestCode16).map([](i64 code) {
        return u16(code);
    });
}

Refusable<i64> ExtCurrentToCode(const StepCompileContext &context, double current, double fullScale)
{
    // With 5 A full scale and a ratio of 50 the unit is 0.1 A, so 1 A gives 655350, which needs
    // more than 16 bits.
    return scaledCurrent(context, current, fullScale, fullScale / context.target.rangeRatio(1),
                         largestCode32);
}

Refusable<u16> VoltageToCode(const StepCompileContext &context, double voltage)
{
    const TVBChParm &channel = context.target.channel;
    if (isAbove(voltage, channel.maxV))
        return refusal(CompileEvent::VoltageAboveRating);
    if (isAbove(channel.minV, voltage))
        return refusal(CompileEvent::VoltageBelowRating);
    // A channel without a span has no code but 0.
    const double share = (voltage - channel.minV) / context.target.voltageSpan();
    // With a minV of 0 V and a span of 5 V, 2 V is a share of 0.4 and gives 26214.
    return platform::roundTo<u16>(share * largestCode16).value_or(0);
}

Refusable<u32> PowerToCode(const StepCompileContext &context, double power, PowerScale scale)
{
    if (!isScale(scale.fullScale))
        return refusal(CompileEvent::NoCurrentSettings);
    if (power <= 0)
        return 0;
    const double largest = scale.fullScale * scale.topVoltage;
    // The code is a fraction of full scale times span, but the ceiling is full scale times top
    // voltage. If the span is the smaller, a power below the ceiling may not fit 32 bits, and then
    // counts as over range too.
    const auto code =
        platform::roundTo<u32>(std::min(power, largest) / (scale.fullScale * scale.span) * largestCode32);
    if (!code || isAbove(power, largest))
        return overRange(context, largestCode32, CompileEvent::PowerAboveCapacity);
    return *code;
}

Refusable<u32> ResistanceToCode(double resistance, PowerScale scale)
{
    if (resistance <= 0)
        return refusal(CompileEvent::ResistanceNotPositive);
    if (!isScale(scale.fullScale))
        return refusal(CompileEvent::NoCurrentSettings);
    double whole = 0;
    // Whole and fraction are scaled apart: a span of 5 V at 5 A and 0.8 ohms gives 1.25, so 65536
    // + 16384 = 81920. A quotient too large for 32 bits gets the largest code.
    const double fraction = std::modf(scale.span / (resistance * scale.fullScale), &whole);
    return platform::roundTo<u32>(whole * 65536 + std::nearbyint(fraction * largestCode16))
        .value_or(largestCode32);
}

tl::unexpected<Refusal> negative(const char *quantity, int event)
{
    return refusal(event, QString("A %1 must not be negative.").arg(quantity));
}

Refusable<u16> toWord(double value, const char *what)
{
    if (const std::optional<u16> word = platform::roundTo<u16>(value))
        return *word;
    return refusal(QString("%1 must lie between 0 and %2.").arg(what).arg(largestCode16));
}

} // namespace engine::start
