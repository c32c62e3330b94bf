/*
 * Fills in the record and conditions of a step according to its kind. Charge and discharge encode
 * set points, adjust the limit codes and then compile ends and reports, while other kinds clear
 * the limits, put something else into the limit fields or are refused. The type word has to stand
 * in the record already, and the range and its ratio in the context. Set points come before the
 * conditions, and the check for a required voltage end after them. Some branches first rewrite
 * ends in the context's step, from which they are then encoded.
 */
#include "engine/start/compiler/step/contents.h"

#include "engine/start/compiler/conditions/encoder.h"
#include "engine/start/compiler/conditions/lists.h"
#include "engine/start/compiler/step/codes.h"
#include "engine/start/compiler/step/rewrites.h"
#include "engine/start/compiler/step/setpoints.h"

namespace engine::start {
namespace {

using namespace records;
using namespace CompileEvent;
using namespace StepKind;

void ClearStepLimits(dlAlgParam &step)
{
    // Of the fields only the type word is carried over, so codes meant to stay must be entered
    // afterwards, as compileLoop does with its count.
    step = {.SType = step.SType};
}

Refusable<void> compileLists(StepCompileContext &context, Side side = Side::Discharge)
{
    return CompileEnds(context, side).and_then([&] { return CompileReports(context, side); });
}

Refusable<void> compileWithoutReports(StepCompileContext &context, Side side, Setpoints which)
{
    return encodeSetpoints(context, side, which).and_then([&] { return CompileEnds(context, side); });
}

Refusable<void> checkUpperVoltageEnd(const StepCompileContext &context, int event)
{
    // VoltageGeEnd has meaning only once the ends are compiled, so callers put this check last.
    if (!context.target.settings.VMaxCheck || context.VoltageGeEnd || context.WaveformMode)
        return {};
    return refusal(event, "A charge step needs the end condition \"Voltage >=\".");
}

bool hasCurrentSetPoint(const StepCompileContext &context)
{
    return context.mode() == LimitMode::Current
           || std::ranges::any_of(context.Step.Limit, [](const LimitParam &limit) {
                  return LimitModeIndex(limit.Mode) == LimitMode::Current;
              });
}

// What charge and discharge steps share once their set points are encoded.
Refusable<void> finishPowerStep(StepCompileContext &context, Side side)
{
    dlAlgParam &step = context.StepAlg;
    const bool charging = side == Side::Charge;
    // What counts as no limit differs by side: the highest code on charge, 0 on discharge, where
    // the voltage is a floor.
    const u16 noVoltageLimit = charging ? largestCode16 : 0;
    // The board must watch a voltage limit from the start if the PC is to move it later.
    if (context.is(ChargeFunction, DischargeFunction) && context.mode() == LimitMode::Current
        && step.VLim == noVoltageLimit)
        step.VLim = charging ? highestVoltageLimit : 1;
    if (context.is(SmbCharge)) {
        step.VLim = std::min(u16(step.VLim), highestVoltageLimit);
        if (awaitsBattery(context.Step))
            step.ILim = 1;
    }
    // A current code of 0xFFFF means either no limit or exactly full scale. The step's own modes
    // tell which: without a current among them the step is refused, otherwise the code drops by
    // one.
    if (context.target.isSystem(5) && step.VLim != noVoltageLimit && step.ILim == largestCode16) {
        if (!hasCurrentSetPoint(context))
            return refusal(charging ? ChargeNeedsCurrentLimit : DischargeNeedsCurrentLimit);
        step.ILim = largestCode16 - 1; // the full scale, whose own code is that of no limit
    }
    if (context.AmpsKMode) {
        // Overwrites ten bytes from VLim on, so it must follow the adjustments above; the codes
        // that stood there are lost.
        constexpr std::string_view marker = "AMPS Kmode";
        std::ranges::copy(marker, platform::writableBytesOf(step).begin() + offsetof(dlAlgParam, VLim));
    }
    return compileLists(context, side);
}

Refusable<void> compileCharge(StepCompileContext &context)
{
    if (context.is(ExternalCharge, ExternalPower) && !(context.target.ext.mode & ExternalMode::Charger))
        return refusal("External charging is not enabled for this channel.");
    return firstBroken({{context.is(Scan) && context.AutoRange(), AutoRangeInScan},
                        {context.is(Scan) && context.target.isHighPowerBoard, ScanOnLargeChannel}})
        .and_then([&] { return encodeSetpoints(context, Side::Charge, Setpoints::WithRangeCodes); })
        .and_then([&] { return finishPowerStep(context, Side::Charge); })
        .and_then([&] { return checkUpperVoltageEnd(context, NoUpperVoltageEnd); });
}

Refusable<void> compileDischarge(StepCompileContext &context)
{
    return refuseIf(context.is(ExternalDischarge) && !(context.target.ext.mode & ExternalMode::Load),
                    NoExternalLoad)
        .and_then([&] { return encodeSetpoints(context, Side::Discharge, Setpoints::WithRangeCodes); })
        .and_then([&] { return finishPowerStep(context, Side::Discharge); });
}

Refusable<void> compileLoop(StepCompileContext &context)
{
    ClearStepLimits(context.StepAlg);
    // A loop has no limits, which leaves ILim free to carry the count: a LoopCount report of 100
    // puts 100 there. Without such a report the field stays cleared, and with several the last one
    // counts.
    for (const ReportParam &report : context.Step.Report) {
        if (endKindOf(report.SType) != EndKind::LoopCount)
            continue;
        const Refusable<u16> count = toWord(numberIn(report.Value), "A loop count");
        if (!count)
            return tl::unexpected(count.error());
        context.StepAlg.ILim = *count;
    }
    // Reports serve only as the source of the count and aren't compiled.
    return CompileEnds(context, Side::Discharge);
}

Refusable<void> checkImpedanceChannel(const StepCompileContext &context)
{
    constexpr double largestPower = 600;
    const CompileTarget &target = context.target;
    // Unary plus passes values rather than references to the fields. 200 A at 5 V make 1000 W, too
    // much without combined ranges unless the setting allows it; with them and a StepRangeRatio of
    // 10 only 100 W count, which passes.
    const double power =
        double(std::max(+target.channel.chg.Imax, +target.channel.dis.Imax)) * target.channel.maxV;
    const bool combinedRanges =
        link::isOneOf(target.board.SpecialRange, SpecialRange::Dual, SpecialRange::Triple);
    const bool knowsModel = !target.isSystem(1, 2, 3);
    const QString model = platform::fieldText(target.board.BrdVersion);
    // The row for R713 stands before the general one, which would match it too, so that this model
    // has its own event.
    return firstBroken(
        {{context.AutoRange(), AutoRangeInImpedance},
         {!combinedRanges && power > largestPower && !target.settings.AllowACImpOnLargeChans,
          ImpedanceOnLargeChannel},
         {combinedRanges && power / context.StepRangeRatio > largestPower, ImpedanceInHighRange},
         {knowsModel && model == u"R713", ImpedanceOnR713},
         {knowsModel && model != u"R298" && model != u"R358", ImpedanceUnknownBoard}});
}

Refusable<void> compileImpedance(StepCompileContext &context)
{
    EndParam &first = context.Step.Ends[0];
    // Another kind of first end gives way to a single repetition; this has to happen before the
    // ends are encoded.
    if (!link::isOneOf(endKindOf(first.SType), EndKind::Repetitions, EndKind::Impedance))
        setEnd(first, u"Reps", u" = ", u"1");
    if (context.target.isSystem(1) && endKindOf(first.SType) == EndKind::Repetitions)
        setGoto(first, context.StepNumber + 1);
    return checkImpedanceChannel(context).and_then(
        [&] { return compileWithoutReports(context, Side::Discharge, Setpoints::WithLimits); });
}

// The PC ends the step; the board gets the longest time that it can count.
Refusable<void> compileCellBalance(StepCompileContext &context)
{
    constexpr int cellsPerBoard = 8;
    // Two balancer boards have room for 16 cells, so 17 are refused.
    if (std::nearbyint(numberIn(context.Step.Value)) > cellsPerBoard * context.target.balancerBoards)
        return refusal(TooFewBalancerPositions);
    // Blanks the other ends along with their goto, so that the board can't leave the step by one
    // of them.
    for (EndParam &end : std::span(context.Step.Ends).subspan(1)) {
        setEnd(end, u"", u"", u"");
        end.Step = {};
    }
    // This is 2,147,483 seconds, the last whole second below 2^31 milliseconds.
    setEnd(context.Step.Ends[0], u"StepTime", u" = ", u"596:31:23");
    ClearStepLimits(context.StepAlg);
    return compileLists(context);
}

Refusable<void> CheckSmbAssignment(const CompileTarget &target)
{
    const TSystemRecord &settings = target.settings;
    // SMB3 boards are numbered after the other two kinds: with 2 and 1 of those, board 4 is the
    // first that passes, and board 3 gives place 0 and is refused.
    const int place = target.SMBbrd - (settings.Smart_Battery_Boards + settings.SMB2_Boards);
    return firstBroken(
        {{target.SMBbrd == 0, NoSmartBattery}, {place < 1 || place > settings.SMB3_Boards, NotAnSmb3Board}});
}

} // namespace

Refusable<void> compileContents(StepCompileContext &context)
{
    const CompileTarget &target = context.target;
    dlAlgParam &step = context.StepAlg;
    if (context.is(Charge, ExternalCharge, Scan, ExternalPower, ChargeFunction, SmbCharge))
        return compileCharge(context);
    if (context.is(Discharge, ExternalDischarge, ScanDischarge, DischargeFunction))
        return compileDischarge(context);
    if (context.is(GsmDischarge))
        return compileWithoutReports(context, Side::Discharge, Setpoints::ValueOnly);
    if (context.is(PulseDischarge))
        return compileWithoutReports(context, Side::Discharge, Setpoints::WithLimits);
    if (context.is(PulseCharge))
        return compileWithoutReports(context, Side::Charge, Setpoints::WithLimits).and_then([&] {
            return checkUpperVoltageEnd(context, NoUpperVoltageEndInPulse);
        });
    if (isLoop(context.StepType))
        return compileLoop(context);
    if (isImpedance(context.StepType))
        return compileImpedance(context);
    if (isEmlp(context.StepType))
        return compileEmlpEnd(context);
    if (context.is(CellBalance))
        return compileCellBalance(context);
    if (context.is(SetSmb))
        return CheckSmbAssignment(target);
    if (context.is(GetSmb, ExtendedAux, BoardWaveform))
        return refusal(
            QString("No tester runs \"%1\" steps.").arg(platform::trimmedText(context.Step.SType)));

    if (context.is(Rest, SmbRefresh) || isDo(context.StepType))
        ClearStepLimits(step);
    // Gives 1 for an analyzer and 0 for a subroutine.
    if (context.is(Subroutine, Analyzer))
        step.ILim = context.is(Analyzer); // tells the two apart
    if (context.is(DigitalOutput))
        step.VLim = boardPattern(target, context.Step.Value, target.settings.SW_DIG_OUT_Boards);
    // Kinds that get this far and aren't listed succeed with the record as it stands, without ends
    // or reports.
    return context.is(Rest, SmbRefresh, Chamber, Subroutine, Analyzer) ? compileLists(context)
                                                                       : Refusable<void>();
}

} // namespace engine::start
