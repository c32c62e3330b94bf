/*
 * Changes the context's copy of a step into one that the later phases can encode without knowing
 * the special case. Voltage ends can become a limit, aliases become the kind they stand for, and a
 * discharge on a hyper-switching board becomes a charge. New values are written back as text,
 * since encoding parses the step's fields again. The order matters: addAutomaticVoltageLimit must
 * see a discharge before applyHyperSwitching renames it, and applyHyperSwitching must follow
 * chooseRange, which would overwrite its range code.
 */
#include "engine/start/compiler/step/rewrites.h"

#include "platform/texts/numbers.h"
#include "records/procedures/endkinds.h"

namespace engine::start {
namespace {

using namespace records;
using namespace StepKind;
using platform::setField;

// Leaves SType alone; the caller sets StepType to Rest. Ends other than the first lose their
// condition but keep their goto.
void makeWaitingRest(StepParam &step, int nextStep)
{
    setField(step.Mode, u"");
    setField(step.Value, u"");
    step.Option3 = 'N';
    step.Limit = {};
    for (EndParam &end : step.Ends)
        setEnd(end, u"", u"", u"");
    setEnd(step.Ends[0], u"StepTime", u" = ", u"0:60:0");
    setGoto(step.Ends[0], nextStep);
    step.Report = {};
    setField(step.Report[0].SType, u" No Rpt ");
}

} // namespace

void setEnd(EndParam &end, QStringView type, QStringView oper, QStringView value)
{
    setField(end.SType, type);
    setField(end.Oper, oper);
    setField(end.Value, value);
    end.aiId = 0;
}

void setGoto(EndParam &end, int step)
{
    setField(end.Step, platform::formatMask(u"000", step));
}

Refusable<void> addAutomaticVoltageLimit(StepCompileContext &context)
{
    const CompileTarget &target = context.target;
    StepParam &step = context.Step;
    const bool charging = context.is(Charge);
    // A voltage limit added to a discharge on such a board would make applyHyperSwitching refuse
    // the step.
    const bool discharging =
        context.is(Discharge) && target.board.SpecialRange != SpecialRange::HyperSwitching;
    if (!target.settings.UseOfVEndAsVlim || !target.isSystem(0, 3) || (!charging && !discharging)
        || textOf(step.Mode) != "Current " || !isBlank(step.Limit[0].Mode))
        return {};

    // The limit is the end that is reached first: the lowest for a charge, the highest for a
    // discharge. Charge ends at >= 4.3 V and >= 4.2 V give a limit of 4.2 V. The search stops at
    // the first blank end, and a voltage that can't be parsed refuses the step.
    std::optional<double> limit;
    for (const EndParam &end : step.Ends) {
        if (isBlank(end.SType))
            break;
        if (isCanEnd(end) || endKindOf(end.SType) != EndKind::Voltage
            || textOf(end.Oper) != (charging ? ">= " : "<= "))
            continue;
        const Refusable<double> voltage = context.value(end.Value);
        if (!voltage)
            return tl::unexpected(voltage.error());
        if (!limit || (charging ? *voltage < *limit : *voltage > *limit))
            limit = *voltage;
    }
    if (limit) {
        setField(step.Limit[0].Mode, u"Voltage");
        setField(step.Limit[0].Value, platform::formatFixed(*limit, 8));
    }
    return {};
}

Refusable<void> resolveAliases(StepCompileContext &context)
{
    constexpr int firstMarkerStep = 126;
    if (context.is(ChargeImpedance) && !context.target.isSystem(3))
        return refusal(CompileEvent::ChargeImpedanceNotOnSystem);

    if (context.is(Waveform)) {
        if (context.target.isSystem(1, 2, 3)) // whose boards have no room for its levels
            return refusal(CompileEvent::KindNotPermitted);
        // Step 125 is the last that can be a waveform.
        if (context.StepNumber >= firstMarkerStep)
            return refusal(CompileEvent::WaveformTooLate,
                           QString("A waveform step must come before step %1.").arg(firstMarkerStep));
        makeWaitingRest(context.Step, context.StepNumber + 1);
        context.StepType = Rest;
    } else if (context.is(EndOnCycle)) {
        setField(context.Step.Mode, u"Current");
        context.StepType = AdvanceCycle;
    } else if (context.is(Unknown)) {
        // A name that is neither a known kind nor the analyzer's alias becomes None, without a
        // refusal.
        context.StepType = textOf(context.Step.SType) == analyzerAlias ? Analyzer : None;
    }
    return {};
}

Refusable<void> applyHyperSwitching(StepCompileContext &context)
{
    if (context.target.board.SpecialRange != SpecialRange::HyperSwitching)
        return {};

    // Current, power and resistance can stay as they are, but a voltage as mode or limit is
    // refused, since the step now runs as a charge.
    if (context.is(Discharge, DischargeFunction)) {
        context.StepType = context.is(Discharge) ? Charge : ChargeFunction;
        context.RangeCode = fullRangeCode;
        const auto isVoltage = [](const LimitParam &limit) {
            return LimitModeIndex(limit.Mode) == LimitMode::Voltage;
        };
        return firstBroken(
            {{context.mode() == LimitMode::Voltage, CompileEvent::ModeNotInHyperSwitching},
             {std::ranges::any_of(context.Step.Limit, isVoltage), CompileEvent::LimitNotInHyperSwitching}});
    }
    // A discharge has returned by now, so range 1 for pulses can't replace its range 4.
    if (context.is(PulseCharge, PulseDischarge, Impedance))
        context.RangeCode = 1;
    return refuseIf(context.is(GsmDischarge, MultiDischarge, DigitalOutput, Scan, ScanDischarge, SetSmb,
                               GetSmb, ExtendedAux, ExternalPower, BoardWaveform, ChargeImpedance, EmlpCharge,
                               EmlpDischarge, CellBalance),
                    CompileEvent::KindNotInHyperSwitching);
}

} // namespace engine::start
