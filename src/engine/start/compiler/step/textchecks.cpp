/*
 * Checks the texts of a step before anything is computed from them. checkTexts goes from the
 * step's type to its mode, the fourth limit and the end names, and returns the first refusal. Only
 * when all these pass does checkCommas look through the numbers for a decimal comma. Which texts
 * count as numbers depends on the kind of step and of condition.
 */
#include "engine/start/compiler/step/textchecks.h"

#include "engine/start/compiler/pctasks.h"
#include "records/procedures/endkinds.h"
#include "records/procedures/stepkind.h"

namespace engine::start {
namespace {

using namespace records;
using link::isOneOf;

// A formula, in which commas part the arguments, follows a "|".
bool hasCommaInNumber(std::string_view text)
{
    // Without a bar find gives npos and the whole text stays. "1,5|VAR1" is cut to "1,5" and is
    // caught, while "5|MAX(1,2)" is cut to "5" and passes.
    text = text.substr(0, text.find('|'));
    return text.find(',') != text.npos && text.find_first_of("0123456789") != text.npos;
}

bool holdsNumbers(int endKind)
{
    return !isOneOf(pcTaskOf(endKind), PcTask::Formula, PcTask::Action)
           && endKind != EndKind::ChamberProcedure;
}

// Keeps the first text with a comma and reports that one. The set point and limits of the kinds
// listed below are skipped, but their ends and reports are still checked.
Refusable<void> checkCommas(const StepCompileContext &context)
{
    const StepParam &step = context.Step;
    std::string_view found;
    const auto check = [&](std::string_view text) {
        if (found.empty() && hasCommaInNumber(text))
            found = text;
    };
    using namespace StepKind;
    if (!context.is(Subroutine, Analyzer, Waveform, EmlpCharge, EmlpDischarge, SetSmb)
        && textOf(step.SType) != analyzerAlias) {
        check(textOf(step.Value));
        for (const LimitParam &limit : step.Limit) {
            // A value whose mode isn't recognized is passed over.
            if (LimitModeIndex(limit.Mode) != LimitMode::None)
                check(textOf(limit.Value));
        }
    }
    for (const EndParam &end : step.Ends) {
        // A CAN end is checked whatever its type name says.
        if (!context.is(SmbRefresh) && (isCanEnd(end) || holdsNumbers(endKindOf(end.SType))))
            check(textOf(end.Value));
    }
    for (const ReportParam &report : step.Report) {
        if (holdsNumbers(endKindOf(report.SType)))
            check(textOf(report.Value));
    }
    if (found.empty())
        return {};
    return refusal(QString("\"%1\" holds a comma. Write numbers with a decimal point.")
                       .arg(platform::trimmedText(found)));
}

tl::unexpected<Refusal> unknown(const char *what, const Text8<8> &name)
{
    return refusal(
        QString("The %1 \"%2\" is not known to this tester.").arg(what, platform::trimmedText(name)));
}

// Without a mode the step would run with neither a set point nor a limit.
bool lacksMode(const StepCompileContext &context)
{
    using namespace StepKind;
    return context.is(Charge, Discharge, PulseCharge, PulseDischarge, Scan)
           && context.mode() == LimitMode::None
           && !(context.is(Charge) && textOf(context.Step.Mode) == pulseCountMode);
}

// A name that is no end ends the list. Pulse, chamber and refresh steps keep their settings under such names;
// in these kinds it would silently take all ends behind it away.
bool hasOnlyEnds(const StepCompileContext &context)
{
    using namespace StepKind;
    return context.is(Charge, Discharge, Rest, ExternalCharge, ExternalDischarge, Scan, ChargeFunction,
                      DischargeFunction, SmbCharge);
}

} // namespace

Refusable<void> checkTexts(const StepCompileContext &context)
{
    const StepParam &step = context.Step;
    // A blank type passes here, as does the analyzer alias, although both can come out as Unknown.
    if (context.is(StepKind::Unknown) && !isBlank(step.SType) && textOf(step.SType) != analyzerAlias)
        return unknown("step type", step.SType);
    if (lacksMode(context))
        return unknown("mode", step.Mode);
    if (LimitModeIndex(step.Limit.back().Mode) != LimitMode::None)
        return refusal("A step can have three limits at most. Remove the fourth.");
    // The first blank name ends the check, so rows behind it aren't looked at. An action is
    // refused here too: it is a known name, but no end condition.
    for (const EndParam &end : step.Ends) {
        if (!hasOnlyEnds(context) || isBlank(end.SType))
            break;
        const int kind = endKindOf(end.SType);
        if (!isCanEnd(end) && (kind == EndKind::Unknown || pcTaskOf(kind) == PcTask::Action))
            return unknown("end condition", end.SType);
    }
    return checkCommas(context);
}

} // namespace engine::start
