/*
 * Encodes the ends and reports of a step as records in the end area. compileList takes the entries
 * in order; encodeEntry makes each a Condition, EncodeStepLimits scales its value by kind, and the
 * record is appended at once. The first refusal stops the list, with the earlier records already
 * appended. The context is shared by the whole step: besides the end area it collects
 * VoltageGeEnd, which is settled only after CompileEnds.
 */
#include "engine/start/compiler/conditions.h"

#include "engine/start/compiler/codes.h"
#include "engine/start/compiler/ranges.h"
#include "platform/numbers.h"

namespace engine::start {
namespace {

using namespace records;

// An end or a report, before it is scaled.
struct Condition {
    bool isEnd = false;
    int kind = EndKind::None;
    int oper = Operator::Equal;
    std::span<const char> text;
};

// Works from the text, not from the number that context.value reads. A parsed time of 50000 at a
// TickLength of 10 without correction gives 50000 / 10 / 100 = 50 ticks.
Refusable<void> encodeTime(const StepCompileContext &context, const Condition &condition, dlERParam &Er)
{
    const double time = ParseHmsTime(platform::fieldText(condition.text));
    const double ticks = std::nearbyint(time / context.TickLength / 100 - context.TickCorrection * 10000.0);
    // Written as a negation so that NaN is refused too. Rounding comes first: 0.4 ticks become 0
    // and are refused.
    if (!(ticks > 0))
        return refusal(CompileEvent::TimeBelowOneTick);
    if (ticks > std::numeric_limits<i32>::max())
        return refusal(CompileEvent::TimeTooLong);
    Er.Value = i64(ticks);
    return {};
}

// A rest step ignores the current it is given and encodes full scale. In automatic range the code
// is a wide one and the record changes its kind to match; otherwise it is a 16-bit word, stored
// with its sign extended, so that 0xFFFF becomes -1.
Refusable<void> encodeCurrent(const StepCompileContext &context, Side side, double current, dlERParam &Er)
{
    const double fullScale = context.fullScale(side);
    if (context.StepType == StepKind::Rest)
        current = fullScale;

    const Refusable<i64> code =
        context.AutoRange()
            ? ExtCurrentToCode(context, current, fullScale)
            : CurrentToCode(context, current, fullScale).map([](u16 word) { return i64(i16(word)); });
    if (!code)
        return refusal(code.error(), CompileEvent::EndCurrent);
    Er.Value = *code;
    if (context.AutoRange())
        Er.SType = EndKind::AutoRangeCurrent;
    return {};
}

Refusable<void> encodeVoltage(StepCompileContext &context, const Condition &condition, double voltage,
                              dlERParam &Er)
{
    // Reports and the operators behind AtMost hold a change of voltage, not a level. It is shifted
    // by the channel's lowest voltage before it is scaled: with minV at -5, a change of 0.1 V is
    // converted as -4.9 V.
    const bool isDifference = !condition.isEnd || condition.oper > Operator::AtMost;
    const Refusable<u16> code =
        VoltageToCode(context, isDifference ? voltage + context.target.channel.minV : voltage);
    if (!code)
        return refusal(code.error(), CompileEvent::EndVoltage);
    Er.Value = i16(*code);
    // Only ever set here, so one such end among several is enough.
    if (condition.isEnd && condition.oper == Operator::AtLeast)
        context.VoltageGeEnd = true;
    return {};
}

Refusable<dlERParam> EncodeStepLimits(StepCompileContext &context, Side side, const Condition &condition)
{
    dlERParam Er{.SType = u8(condition.kind), .Oper = u8(condition.oper), .Range = rangeByte(context)};
    const auto encode = [&](double value) -> Refusable<void> {
        switch (condition.kind) {
        case EndKind::StepTime:
        case EndKind::TestTime:
            return encodeTime(context, condition, Er);
        case EndKind::Current:
            return encodeCurrent(context, side, value, Er);
        case EndKind::Voltage:
            return encodeVoltage(context, condition, value, Er);
        default:
            return {};
        }
    };
    // A time is read as a value too, which refuses "5 min" before it becomes five seconds.
    return context.value(condition.text).and_then(encode).map([&] { return Er; });
}

Refusable<dlERParam> encodeEntry(StepCompileContext &context, Side side, const EndParam &end)
{
    const int kind = std::max<int>(endKindOf(end.SType), EndKind::None);
    // A number that doesn't fit a byte, such as 300, becomes 0 and is refused below. An unused
    // entry may keep 0.
    const int target = platform::roundTo<u8>(ParseLeadingNumber(platform::fieldText(end.Step))).value_or(0);
    if (kind != EndKind::None && (target < 1 || target > maxProcedureSteps))
        return refusal(QString("An end condition must go to a step from 1 to %1.").arg(maxProcedureSteps));

    Refusable<dlERParam> Er = EncodeStepLimits(context, side, {true, kind, operatorOf(end), end.Value});
    if (Er)
        Er->SGoto = u8(target);
    return Er;
}

Refusable<dlERParam> encodeEntry(StepCompileContext &context, Side side, const ReportParam &report)
{
    const int kind = std::max<int>(endKindOf(report.SType), EndKind::None);
    return EncodeStepLimits(context, side, {false, kind, Operator::Equal, report.Value});
}

// A list is closed by the record of its first unused entry. When the last entry is reached, an
// empty record is added, since a full list has no unused one: two used entries out of eight give
// three records, eight give nine.
template<typename Entries>
Refusable<void> compileList(StepCompileContext &context, Side side, const Entries &entries)
{
    for (const auto &entry : entries) {
        const Refusable<dlERParam> Er = encodeEntry(context, side, entry);
        if (!Er)
            return tl::unexpected(Er.error());
        context.AppendToEndArea(*Er);
        if (&entry == &entries.back())
            context.AppendToEndArea(dlERParam{});
        if (Er->SType == EndKind::None)
            break;
    }
    return {};
}

} // namespace

Refusable<void> CompileEnds(StepCompileContext &context, Side side)
{
    return compileList(context, side, context.Step.Ends);
}

Refusable<void> CompileReports(StepCompileContext &context, Side side)
{
    return compileList(context, side, context.Step.Report);
}

} // namespace engine::start
