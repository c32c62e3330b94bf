#include "engine/start/compiler/codes.h"

#include "platform/numbers.h"

namespace engine::start {
namespace {

using namespace records;

bool isScale(double fullScale)
{
    return fullScale > 0 && std::isfinite(fullScale);
}

double voltageSpan(const StepCompileContext &context)
{
    return double(context.target.channel.maxV) - context.target.channel.minV;
}

template<typename Code>
Refusable<Code> overRange(const StepCompileContext &context, Code largest, int event)
{
    return context.AutoRange() ? Refusable<Code>(largest) : refusal(event);
}

template<typename Code>
Refusable<Code> scaledCurrent(const StepCompileContext &context, double current, double fullScale,
                              double unit, Code largest)
{
    if (!isScale(fullScale) || !isScale(unit))
        return refusal(CompileEvent::NoCurrentSettings);
    if (current > fullScale)
        return overRange(context, largest, CompileEvent::CurrentAboveCapacity);
    // The codes have no sign: the board would take a small negative current for nearly its full scale.
    if (current < 0)
        return refusal("A current must not be negative.");
    return platform::roundTo<Code>(current / unit * largestCode16).value_or(largest);
}

} // namespace

Refusable<u16> CurrentToCode(const StepCompileContext &context, double current, double fullScale)
{
    return scaledCurrent(context, current, fullScale, fullScale, largestCode16);
}

Refusable<i64> ExtCurrentToCode(const StepCompileContext &context, double current, double fullScale)
{
    return scaledCurrent(context, current, fullScale, fullScale / context.rangeRatio(1), i64(largestCode32));
}

Refusable<u16> VoltageToCode(const StepCompileContext &context, double voltage)
{
    const TVBChParm &channel = context.target.channel;
    if (voltage > channel.maxV)
        return refusal(CompileEvent::VoltageAboveRating);
    if (voltage < channel.minV)
        return refusal(CompileEvent::VoltageBelowRating);
    // A channel without a span has no code but 0.
    return platform::roundTo<u16>((voltage - channel.minV) / voltageSpan(context) * largestCode16)
        .value_or(0);
}

Refusable<u32> PowerToCode(const StepCompileContext &context, double power, double fullScale)
{
    if (!isScale(fullScale))
        return refusal(CompileEvent::NoCurrentSettings);
    if (power <= 0)
        return 0;
    const auto code = platform::roundTo<u32>(power / (fullScale * voltageSpan(context)) * largestCode32);
    if (!code || power > fullScale * context.target.channel.maxV)
        return overRange(context, largestCode32, CompileEvent::PowerAboveCapacity);
    return *code;
}

Refusable<u32> ResistanceToCode(const StepCompileContext &context, double resistance, double fullScale)
{
    if (resistance <= 0)
        return refusal(CompileEvent::ResistanceNotPositive);
    if (!isScale(fullScale))
        return refusal(CompileEvent::NoCurrentSettings);
    double whole = 0;
    const double fraction = std::modf(voltageSpan(context) / (resistance * fullScale), &whole);
    return platform::roundTo<u32>(whole * 65536 + std::nearbyint(fraction * largestCode16))
        .value_or(largestCode32);
}

} // namespace engine::start
