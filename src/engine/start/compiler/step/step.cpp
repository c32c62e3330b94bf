/*
 * Compiles one procedure step into a step record and its end area. compileStep works on its own
 * copy of the context, which a chain of phases checks and fills in. Their order matters:
 * beginStepRecord, for one, needs the final StepType and mode before it can build the record. The
 * first refusal ends the chain and leaves with the step's number.
 */
#include "engine/start/compiler/step/step.h"

#include "engine/start/compiler/step/codes.h"
#include "engine/start/compiler/step/contents.h"
#include "engine/start/compiler/step/gates.h"
#include "engine/start/compiler/step/ranges.h"
#include "engine/start/compiler/step/rewrites.h"
#include "engine/start/compiler/step/textchecks.h"

namespace engine::start {
namespace {

using namespace records;

Refusable<void> readBoardTick(StepCompileContext &context)
{
    // A length of 0 has to stop here, because CompileTarget::ticksIn divides by it.
    context.TickLength = context.target.TickLength();
    if (context.TickLength == 0)
        return refusal("The channel's board has no tick length. Please check the board configuration.");
    return {};
}

// The board runs several kinds of step as another, and the PC does the rest.
int boardCode(const StepCompileContext &context)
{
    using namespace StepKind;
    // Only the returned code changes. StepType keeps the step's own kind, so a SmbCharge can still
    // get another voltage limit than a Charge.
    switch (context.StepType) {
    case Analyzer:
        return Subroutine;
    case ExternalPower:
        return ExternalCharge;
    case ChargeFunction:
    case SmbCharge:
        return Charge;
    case DischargeFunction:
        return Discharge;
    case EmlpCharge:
        return PulseCharge;
    case EmlpDischarge:
        return PulseDischarge;
    case CellBalance:
        return context.target.isSystem(7) ? ExternalCharge : Rest;
    case SmbRefresh:
        return Rest;
    case Impedance:
    case ChargeImpedance:
        return context.target.isSystem(1, 2) ? context.StepType : Analyzer;
    default:
        return context.StepType;
    }
}

u16 defaultVoltageLimit(const StepCompileContext &context)
{
    using namespace StepKind;
    if (context.is(Discharge, PulseDischarge, Analyzer, Impedance, DischargeFunction))
        return 0; // a lower limit
    return context.is(SmbCharge) ? highestVoltageLimit : largestCode16;
}

Refusable<void> beginStepRecord(StepCompileContext &context)
{
    const StepParam &step = context.Step;
    const int code = boardCode(context);
    context.ModeKind = context.mode();
    context.AmpsKMode = context.ModeKind == LimitMode::Current && step.Value[0] == '~'
                        && link::isOneOf(code, StepKind::Charge, StepKind::Discharge);
    // The mode sits above the code's eight bits, so mode 2 adds 0x200, and the flags are or-ed in.
    // This replaces the whole record: whatever an earlier phase wrote to StepAlg is lost.
    context.StepAlg = {.SType =
                           u16(code | int(context.ModeKind) << 8 | (context.AutoRange() ? autoRangeBit : 0)
                               | (step.Option3 == 'Y' ? countsDownBit : 0)
                               | (keepsCounters(step) ? keepsCountersBit : 0)
                               | (keepsStepTime(step) ? keepsStepTimeBit : 0)),
                       .ILim = largestCode16,
                       .VLim = defaultVoltageLimit(context),
                       .PLim = largestCode32,
                       .RLim = largestCode32};
    return {};
}

// The fold over && calls the phases from left to right and stops at the first that refuses; result
// then holds that refusal.
Refusable<void> runPhases(StepCompileContext &context, auto... phases)
{
    Refusable<void> result;
    static_cast<void>(((result = phases(context)) && ...));
    return result;
}

} // namespace

Refusable<CompiledStep> compileStep(StepCompileContext context, u16 endPtr)
{
    context.StepType = stepKindOf(context.Step);
    Refusable<void> result = runPhases(context, checkTexts, readBoardTick, chooseRange, checkPlace,
                                       fitRangeToBoard, addAutomaticVoltageLimit, resolveAliases,
                                       applyHyperSwitching, checkKind, beginStepRecord, compileContents);
    if (!result) {
        result.error().step = context.StepNumber;
        return tl::unexpected(result.error());
    }
    // Entered after the phases, since beginStepRecord would reset it to 0.
    context.StepAlg.EndPtr = endPtr;
    return CompiledStep{context.StepAlg, context.EndArea};
}

} // namespace engine::start
