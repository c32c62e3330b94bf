/*
 * Decides whether a step may run at its place in the procedure and on the channel, board and
 * system it is compiled for. Nothing here changes the step: both public checks read the shared
 * context and return either success or the refusal of the first rule that is broken. checkPlace
 * takes the step as written, while checkKind needs StepType to be settled and then passes the step
 * through the gates of the system type in turn. The rules stand in order of precedence, so moving
 * one changes which event a step with several faults reports.
 */
#include "engine/start/compiler/step/gates.h"

#include "records/channel.h"
#include "records/procedures/endkinds.h"

namespace engine::start {
namespace {

using namespace records;
using namespace CompileEvent;
using namespace StepKind;

bool firstEndIsStepTime(const StepParam &step)
{
    return endKindOf(step.Ends[0].SType) == EndKind::StepTime;
}

bool firstEndLasts(const StepParam &step, int seconds)
{
    return timeIn(step.Ends[0].Value) >= seconds * timeUnitsPerSecond;
}

Refusable<void> checkFirstStep(const StepCompileContext &context)
{
    const bool needsRest = context.target.isSystem(4, 5) && !context.WaveformMode;
    // A rest whose first end is a voltage doesn't count, nor one with a first step time of 4
    // seconds; later ends aren't looked at.
    const bool rests = context.is(Rest) && firstEndIsStepTime(context.Step) && firstEndLasts(context.Step, 5);
    return firstBroken({{context.is(Scan), ScanFirst},
                        {context.is(Analyzer), AnalyzerFirst},
                        {isImpedance(context.StepType), ImpedanceFirst},
                        {isPulse(context.StepType), PulseFirst},
                        {needsRest && !rests, NoRestOf5SecondsFirst}});
}

Refusable<void> checkFirstStepOnType6(const StepCompileContext &context)
{
    // A charge of 5 seconds is refused for not being a rest, not for its time, as that rule comes
    // first. A second end is refused because it could end the rest before its 10 seconds are over.
    const StepParam &step = context.Step;
    return firstBroken({{!context.is(Rest), FirstStepNoRest},
                        {!firstEndIsStepTime(step), FirstEndNoStepTime},
                        {!isBlank(step.Ends[1].SType), FirstStepManyEnds},
                        {!firstEndLasts(step, 10), FirstStepTooShort}});
}

Refusable<void> checkEmlp(const StepCompileContext &context)
{
    const StepParam &step = context.Step;
    const TVBChParm &channel = context.target.channel;
    // The voltage is parsed only once the board and the range have passed. A blank value counts as
    // 0 V and meets the same bounds.
    return firstBroken({{!context.target.isBoard(3, 4), EmlpBoard}, {context.AutoRange(), AutoRangeInEmlp}})
        .and_then([&] { return context.value(step.Ends[0].Value); })
        .and_then([&](double voltage) {
            return firstBroken(
                {{float(voltage) < channel.minV || float(voltage) > channel.maxV, EmlpVoltage},
                 {endKindOf(step.Ends[0].SType) != EndKind::Voltage || !isBlank(step.Ends[1].SType),
                  EmlpEnds}});
        });
}

Refusable<void> checkKindOnType5(const StepCompileContext &context)
{
    // These kinds return before the limit rules, so whatever stands in their limit fields isn't
    // judged.
    if (context.is(None, AdvanceCycle, Rest, Pause, End, DigitalOutput, Chamber) || isDo(context.StepType)
        || isLoop(context.StepType))
        return {};
    if (!context.is(Charge, Discharge, ChargeFunction, DischargeFunction, SmbCharge))
        return refusal(KindNotPermitted);

    const StepParam &step = context.Step;
    if (!isBlank(step.Limit[1].Mode))
        return refusal(OnlyOneLimit);
    const LimitMode limit = LimitModeIndex(step.Limit[0].Mode);
    // Current and voltage may limit each other: current mode with a voltage limit passes, but with
    // a power limit it gives OnlyVoltageLimit. In the other modes the field itself must be blank.
    switch (context.mode()) {
    case LimitMode::Current:
        return refuseIf(limit != LimitMode::None && limit != LimitMode::Voltage, OnlyVoltageLimit);
    case LimitMode::Voltage:
        return refuseIf(limit != LimitMode::None && limit != LimitMode::Current, OnlyCurrentLimit);
    default:
        return refuseIf(!isBlank(step.Limit[0].Mode), NoLimitPermitted);
    }
}

// Their boards hold one step, which can't be changed while it runs.
Refusable<void> checkKindOnTypes1And2(const StepCompileContext &context)
{
    return refuseIf(isFunction(context.StepType) || context.is(SmbCharge), KindNotPermitted);
}

Refusable<void> checkKindOnHighPowerSystem(const StepCompileContext &context)
{
    return firstBroken({{context.is(ExternalCharge, PulseCharge, PulseDischarge, Chamber, Scan, ScanDischarge,
                                    Analyzer, Impedance, SetSmb, GetSmb, ExternalPower, BoardWaveform),
                         KindNotOnHighPowerSystem},
                        {context.is(Subroutine), CallOnHighPowerSystem}});
}

} // namespace

Refusable<void> checkPlace(const StepCompileContext &context)
{
    const CompileTarget &target = context.target;
    // A refusal here keeps checkFirstStep from running, so the event about the place is the one
    // reported.
    return firstBroken({{context.is(Scan) && target.isSystem(0) && target.isBoard(6, 7), ScanOnBrick},
                        {isImpedance(context.StepType) && target.isCombined, ImpedanceOnCombinedChannel}})
        .and_then([&] { return context.StepNumber == 1 ? checkFirstStep(context) : Refusable<void>(); });
}

Refusable<void> checkKind(const StepCompileContext &context)
{
    const CompileTarget &target = context.target;
    Refusable<void> result;
    if (isEmlp(context.StepType))
        result = checkEmlp(context);
    // Each further gate asks for success so far; without that, a later success would overwrite an
    // earlier refusal. Type 5 goes through two gates.
    if (result && target.isSystem(1, 2))
        result = checkKindOnTypes1And2(context);
    if (result && target.isSystem(5))
        result = checkKindOnType5(context);
    if (result && target.isSystem(6) && context.StepNumber == 1 && !context.WaveformMode)
        result = checkFirstStepOnType6(context);
    if (result && target.isSystem(4, 5))
        result = checkKindOnHighPowerSystem(context);
    return result;
}

} // namespace engine::start
