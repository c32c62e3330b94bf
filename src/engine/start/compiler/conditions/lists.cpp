/*
 * Builds the ends and reports of a step in the end area, one record per entry. For an end,
 * encodeEntry checks the GOTO, has EncodeStepLimits fill the record, then adds the time of a slope
 * and the rate of a scan; a report needs only the encoding. compileList appends the records in
 * order and closes the list. Steps with a pulse profile skip all this and get a fixed set of
 * records from compileEmlpEnd.
 */
#include "engine/start/compiler/conditions/lists.h"

#include "engine/start/compiler/conditions/encoder.h"
#include "engine/start/compiler/step/codes.h"
#include "engine/start/compiler/step/ranges.h"
#include "platform/texts/numbers.h"
#include "records/procedures/rows.h"

namespace engine::start {
namespace {

using namespace records;

Refusable<u8> gotoOf(const StepCompileContext &context, const EndParam &end, bool isNeeded)
{
    // On system type 1 the numbers behind the steps stand for actions of the tray.
    const int last = context.target.isSystem(1) ? std::numeric_limits<u8>::max() : maxProcedureSteps;
    // What doesn't fit a byte, such as 300, becomes 0. That is refused if a GOTO is needed and
    // kept as 0 if not.
    const u8 step = platform::roundTo<u8>(numberIn(end.Step)).value_or(0);
    if (isNeeded && (step < 1 || step > last))
        return refusal(QString("An end condition must go to a step from 1 to %1.").arg(maxProcedureSteps));
    return step;
}

// A slope is taken over the minutes behind the last "/".
Refusable<void> PackDeltaTime(const StepCompileContext &context, const EndParam &end, dlERParam &Er)
{
    constexpr int hundredthsPerMinute = 6000;
    // Looks at the operator in the record, which the encoder may have replaced, and not at the one
    // in the entry.
    if (!isSlope(Er.Oper))
        return {};
    const double minutes = ParseLeadingNumber(platform::fieldText(end.Value).section(u'/', -1));
    // "2" behind the last slash at a TickLength of 10 gives 2 * 6000 / 10 = 1200 ticks.
    const auto ticks = platform::roundTo<i32>(std::trunc(minutes * hundredthsPerMinute / context.TickLength));
    if (!ticks)
        return refusal(CompileEvent::TimeTooLong);
    // The ticks go above the low 16 bits that hold the slope's code. The sum is unsigned, so that
    // a negative code can't overflow.
    Er.Value = i64(u64(Er.Value) + u64(*ticks) * 65536);
    return {};
}

// The change of the set point's code with each tick, with 16 binary places and a sign bit.
Refusable<void> encodeScanRate(const StepCompileContext &context, dlERParam &Er)
{
    constexpr u16 signBit = 0x8000;
    constexpr int wholeWord = 6, fractionWord = 7;
    const bool byCurrent = context.mode() == LimitMode::Current;
    if (!context.is(StepKind::Scan) || (!byCurrent && context.mode() != LimitMode::Voltage))
        return {};

    const QString text = platform::fieldText(context.Step.Value); // a current scan: "start/rate"
    // Without a slash indexOf gives -1, and the whole text is read.
    const double rate = ParseLeadingNumber(text.mid(byCurrent ? text.indexOf(u'/') + 1 : 0));
    const double scale = byCurrent ? context.fullScale(Side::Charge) : context.target.voltageSpan();
    double whole = 0;
    // A rate of 1 on a scale of 10 at a TickLength of 10 gives 1 / 10 * 65535 / 10 = 655.35 codes
    // a tick: 655 whole, and 0.35 * 65535, rounded to 22937, as the fraction.
    const double fraction =
        std::modf(std::abs(rate) / (100.0 / context.TickLength) * largestCode16 / scale, &whole);
    // The whole part must leave the top bit free for the sign. NaN is refused here too.
    if (!(whole >= 0 && whole < signBit))
        return refusal("The scan rate is too high for this channel.");
    Er.WorkArea[wholeWord] = u16(u16(whole) | (rate < 0 ? signBit : 0));
    Er.WorkArea[fractionWord] = u16(std::nearbyint(fraction * largestCode16));
    return {};
}

Refusable<dlERParam> encodeEntry(StepCompileContext &context, Side side, const EndParam &end, int index)
{
    const int kind = isCanEnd(end) ? EndKind::Can : std::max<int>(endKindOf(end.SType), EndKind::None);
    // Behind its first end, a chamber step holds settings in the places of ends, and these lead to
    // no step.
    const bool isChamberSetting = context.is(StepKind::Chamber) && index > 0;
    // The editor gives an impedance step no end, so that the one which it gets here has no GOTO.
    const bool goesOnByItself = kind == EndKind::Repetitions && numberIn(end.Step) == 0;
    const bool needsGoto = kind != EndKind::None && !goesOnByItself && !isChamberSetting;
    dlERParam Er{};
    return gotoOf(context, end, needsGoto)
        .and_then([&](u8 step) {
            // PackDeltaTime must follow EncodeStepLimits, because it adds to the Value written
            // there; the other way round the ticks would be overwritten.
            Er.SGoto = step;
            return EncodeStepLimits(context, {side, true, index, kind, operatorOf(end), end.Value}, Er);
        })
        .and_then([&] { return PackDeltaTime(context, end, Er); })
        .and_then([&] { return encodeScanRate(context, Er); })
        .map([&] { return Er; });
}

Refusable<dlERParam> encodeEntry(StepCompileContext &context, Side side, const ReportParam &report, int index)
{
    const int kind = std::max<int>(endKindOf(report.SType), EndKind::None);
    dlERParam Er{};
    return EncodeStepLimits(context, {side, false, index, kind, Operator::Equal, report.Value}, Er).map([&] {
        // The encoder may have left another operator, as it does for Repetitions, but a report's
        // is Equal.
        Er.Oper = Operator::Equal;
        return Er;
    });
}

template<typename Entries>
Refusable<void> compileList(StepCompileContext &context, Side side, const Entries &entries)
{
    for (int index = 0; const auto &entry : entries) {
        const Refusable<dlERParam> Er = encodeEntry(context, side, entry, index++);
        if (!Er)
            return tl::unexpected(Er.error());
        context.AppendToEndArea(*Er);
        if (&entry == &entries.back())
            context.AppendToEndArea(dlERParam{});
        // Tests the kind in the record. A condition left to the PC has a real kind there, so the
        // list goes on behind it.
        if (Er->SType == EndKind::None)
            break;
    }
    return {};
}

} // namespace

// Besides the end area this may change the step's voltage limit (loop count), VoltageGeEnd and
// ModeKind (pulse), so what depends on them must come later.
Refusable<void> CompileEnds(StepCompileContext &context, Side side)
{
    return compileList(context, side, context.Step.Ends);
}

Refusable<void> CompileReports(StepCompileContext &context, Side side)
{
    return compileList(context, side, context.Step.Report);
}

Refusable<void> compileEmlpEnd(StepCompileContext &context)
{
    constexpr u8 profileEnd = 22;
    return gotoOf(context, context.Step.Ends[0], true).map([&](u8 step) {
        const u8 oper = context.is(StepKind::EmlpCharge) ? Operator::AtLeast : Operator::AtMost;
        const dlERParam end{
            .SType = profileEnd, .Oper = oper, .SGoto = step, .Range = rangeByte(context.RangeCode)};
        // One end, the empty record that closes the ends, and another that stands for an empty
        // report list.
        context.AppendToEndArea(std::array{end, dlERParam{}, dlERParam{}});
    });
}

} // namespace engine::start
