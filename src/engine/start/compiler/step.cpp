/*
 * Compiles one step of a procedure into its record for the board and adds its conditions to the
 * shared end area. Checks, tick, range, automatic voltage limit and finally the set points, ends
 * and reports form a chain in which the first refusal skips the rest. They pass their results on
 * through one StepCompileContext, whose own copy of the step can be changed without touching the
 * procedure's text.
 */
#include "engine/start/compiler/codes.h"
#include "engine/start/compiler/conditions.h"
#include "engine/start/compiler/ranges.h"
#include "engine/start/compiler/setpoints.h"
#include "engine/start/compiler/supported.h"
#include "platform/numbers.h"

namespace engine::start {
namespace {

using namespace records;

// With UseOfVEndAsVlim a current step without limits gets its nearest voltage end as its voltage limit.
Refusable<void> addAutomaticVoltageLimit(StepCompileContext &context)
{
    StepParam &step = context.Step;
    const bool charging = context.StepType == StepKind::Charge;
    if (!context.target.settings.UseOfVEndAsVlim || (!charging && context.StepType != StepKind::Discharge)
        || platform::fieldText(step.Mode) != u"Current " || !isBlank(step.Limit[0].Mode))
        return {};

    // The nearest end is the lowest on charge and the highest on discharge: ends at 4.2 V and 4.1
    // V give 4.1 V, while 3.0 V and 2.7 V give 3.0 V. A blank end closes the list.
    std::optional<double> limit;
    for (const EndParam &end : step.Ends) {
        if (isBlank(end.SType))
            break;
        if (endKindOf(end.SType) != EndKind::Voltage
            || platform::fieldText(end.Oper) != (charging ? u">= " : u"<= "))
            continue;
        const Refusable<double> voltage = context.value(end.Value);
        if (!voltage)
            return tl::unexpected(voltage.error());
        if (!limit || (charging ? *voltage < *limit : *voltage > *limit))
            limit = *voltage;
    }
    // Written as text into the first limit, so that encodeSetpoints checks and encodes it like one
    // that was typed in.
    if (limit) {
        platform::setField(step.Limit[0].Mode, u"Voltage");
        platform::setField(step.Limit[0].Value, platform::formatFixed(*limit, 8));
    }
    return {};
}

void noteAdditionalLoopStep(const StepCompileContext &context, std::span<int> slots)
{
    const QString note = platform::fieldText(context.Step.Listing);
    if (!note.contains("increment additional loop counter", Qt::CaseInsensitive)
        && !note.contains("IALC", Qt::CaseInsensitive))
        return;
    // A 0 marks a free slot; when none is left, the step isn't noted.
    if (const auto slot = std::ranges::find(slots, 0); slot != slots.end())
        *slot = context.StepNumber;
}

u16 typeWord(const StepCompileContext &context)
{
    const StepParam &step = context.Step;
    // The mode starts at bit 8 and the options take bits 13 to 15: voltage, which is mode 2, with
    // Option1 set adds 0x8200 to the step type.
    return u16(context.StepType | int(LimitModeIndex(step.Mode)) << 8
               | (context.AutoRange() ? autoRangeBit : 0) | (step.Option3 == 'Y') << 13
               | (step.Option2 == 'Y') << 14 | (step.Option1 == 'Y') << 15);
}

void ClearStepLimits(dlAlgParam &step)
{
    step = {.SType = step.SType, .EndPtr = step.EndPtr};
}

Refusable<void> compileLists(StepCompileContext &context, Side side)
{
    return CompileEnds(context, side).and_then([&] { return CompileReports(context, side); });
}

Refusable<void> compileCharge(StepCompileContext &context)
{
    const Refusable<void> result =
        encodeSetpoints(context, Side::Charge).and_then([&] { return compileLists(context, Side::Charge); });
    // VoltageGeEnd is read after the ends have been compiled; before that it couldn't tell whether
    // there is such an end.
    if (result && context.target.settings.VMaxCheck && !context.VoltageGeEnd)
        return refusal(CompileEvent::NoUpperVoltageEnd,
                       "A charge step needs the end condition \"Voltage >=\".");
    return result;
}

Refusable<void> compileDischarge(StepCompileContext &context)
{
    // Must precede encodeSetpoints, which copies the record as the starting point for each range.
    context.StepAlg.VLim = 0; // a lower limit
    return encodeSetpoints(context, Side::Discharge).and_then([&] {
        return compileLists(context, Side::Discharge);
    });
}

Refusable<void> compileKind(StepCompileContext &context)
{
    context.StepAlg.SType = typeWord(context);
    switch (context.StepType) {
    case StepKind::Charge:
        return compileCharge(context);
    case StepKind::Discharge:
        return compileDischarge(context);
    case StepKind::Rest:
        ClearStepLimits(context.StepAlg);
        return compileLists(context, Side::Discharge);
    default:
        return {};
    }
}

} // namespace

Refusable<void> BuildBoardStepTable(const CompileTarget &target, const StepParam &step, int number,
                                    CompiledProcedure &procedure)
{
    StepCompileContext context{.target = target,
                               .Step = step,
                               .StepNumber = number,
                               .StepAlg = procedure.steps.at(number - 1),
                               .EndArea = procedure.endArea,
                               .StepType = stepKindOf(step)};
    // Each limit starts as none, and EndPtr takes the size of the end area before this step adds
    // to it, which is where its data begin.
    context.StepAlg = {.ILim = largestCode16,
                       .VLim = largestCode16,
                       .PLim = largestCode32,
                       .RLim = largestCode32,
                       .EndPtr = u16(procedure.endArea.size())};
    if (context.StepType == StepKind::Rest)
        context.Step.Range = '1';
    noteAdditionalLoopStep(context, procedure.IalcSteps);

    // The range has to be chosen before the automatic voltage limit is added: with that limit
    // chooseRange would no longer see a plain current step and couldn't fix its range.
    Refusable<void> result = checkSupported(target)
                                 .and_then([&] { return checkSupported(step); })
                                 .and_then([&] { return readBoardTick(context); })
                                 .and_then([&] { return chooseRange(context); })
                                 .and_then([&] { return addAutomaticVoltageLimit(context); })
                                 .and_then([&] { return compileKind(context); });
    if (!result)
        result.error().step = number;
    return result;
}

} // namespace engine::start
