/*
 * Builds status blocks for calls, returns, jumps and advanced starts, and translates between such
 * a block and the operator's units. A block counts charge and energy in ticks of the board and
 * shares of a full scale, so values that pass between boards, or to and from a TAdvancedStartData,
 * go through countedFullScale. Steps and loops count from 0 in a block and from 1 in the start
 * data. Half-cycle sums are kept apart from the step's counters: a call or return carries them and
 * may turn them, while a jump or advanced start clears them.
 */
#include "engine/start/preparation/statusblocks.h"

#include "engine/base/values/counters.h"
#include "engine/link/readings/measurements.h"
#include "engine/link/vocabulary.h"
#include "engine/start/waveform/counters.h"
#include "platform/texts/numbers.h"
#include "records/starttest.h"
#include "records/status.h"
#include "records/vocabulary.h"

namespace engine::start {
namespace {

using namespace records;
using link::isOneOf;

constexpr std::size_t loopLevels = 4;

void clearHalfCycles(chInfoType &block)
{
    block.hc_time = block.hc_amp_ticks = block.hc_watt_ticks = 0;
    block.Lhc_time = block.Lhc_amp_ticks = block.Lhc_watt_ticks = 0;
    block.EXT_HC_WATT_TICKS = block.EXT_LAST_HC_WATT = 0;
}

// What a start in the middle of a procedure has in common: the place is the operator's, the history is gone.
void moveTo(chInfoType &block, const TAdvancedStartData &start)
{
    clearHalfCycles(block);
    block.Prev_Time = block.Prev_AmpH = block.Prev_Watt = 0;
    block.EXT_PREV_WATT = 0;
    block.MRBstate = block.MRBrequest = 0;
    block.Mcurrent = 0;
    block.Last_DP_Current = 0;
    block.Flags1 = block.HiChByte = block.GOTO_byte1 = block.GOTO_byte2 = 0;
    // A rest has no direction, so beginHalfCycle finds nothing to close until a later step sets
    // another type.
    block.lastType = StepKind::Rest;
    // HiChByte was cleared above, so a block that passes through here needs its channel address
    // set afterwards.
    block.Step = u8(start.Step - 1);
    for (std::size_t loop = 0; loop < loopLevels; ++loop)
        block.loopcount[loop] = i16(start.Loops[loop + 1]);
}

// The direction of such a step's current; Idle without one, or for a scan, which may go either way.
Mode directionOf(int kind)
{
    using namespace StepKind;
    if (isOneOf(kind, Charge, ExternalCharge, PulseCharge, ChargeFunction, EmlpCharge, SmbCharge))
        return Mode::Charge;
    if (isOneOf(kind, Discharge, GsmDischarge, ExternalDischarge, MultiDischarge, PulseDischarge,
                DischargeFunction, EmlpDischarge))
        return Mode::Discharge;
    return Mode::Idle;
}

double orOne(double ratio)
{
    // Results are used as divisors, so a ratio of 0, an infinity or a NaN becomes 1, which changes
    // nothing.
    return ratio != 0 && std::isfinite(ratio) ? ratio : 1;
}

// The current whose full scale the counters stand in from this step on; 0 where they keep what they hold.
double countedFullScale(const CompileTarget &target, const TAdvancedStartData &start, Mode lastFlow)
{
    using namespace StepKind;
    const int range = start.Range == autoRangeCode ? fullRangeCode : start.Range;
    const double ratio = range > rangeCount ? 1 : orOne(target.rangeRatio(range));
    // Together, ratio and gain lead to one scale whichever range is in use. With ratios of 1000
    // for range 1, 10 for a middle range and 1 for the full one, an Imax of 5 gives 5 / 1000 / 1 =
    // 0.005 in range 1 and 5 / 10 / (1000 / 10) = 0.005 in the middle one.
    const double gain = range > rangeCount       ? 1
                        : range == 1             ? target.rangeRatio(fullRangeCode)
                        : range == fullRangeCode ? target.rangeRatio(1)
                                                 : target.rangeRatio(1) / ratio;
    // A Mode is compared with step kinds from here on, so the two must keep the same numbers for
    // the kinds listed.
    const auto kind = int(countedMode(Mode(start.StepTypeIndex), lastFlow));
    double fullScale = 0;
    if (isOneOf(kind, Charge, PulseCharge, Scan, ChargeFunction, SmbCharge))
        fullScale = target.channel.chg.Imax / ratio;
    else if (isOneOf(kind, Discharge, Rest, End, PulseDischarge, ScanDischarge, GetSmb, ExtendedAux,
                     DischargeFunction))
        fullScale = target.channel.dis.Imax / ratio;
    else if (isOneOf(kind, ExternalCharge, ExternalDischarge)) // the ranges are the channel's own
        return kind == ExternalCharge ? target.ext.ECCmax : target.ext.ELCmax;
    // On these boards and systems the scale follows the range in use, so only the ratio counts and
    // the gain is left out. A kind in none of the lists still has 0 here.
    return target.isBoard(0, 4) || target.isSystem(1) ? fullScale : fullScale / orOne(gain);
}

double wattHoursOf(const CompileTarget &recorder, ChargeAndEnergy counters, double countedScale)
{
    const auto [energy, extension] = energyIn(counters, recorder.settings.SystemType);
    const float tick = recorder.TickLength(), span = float(recorder.voltageSpan()), one = 1;
    // RetWattHr2 takes addresses of floats, so each value needs a local of that type. The full
    // scale already has the range worked into it.
    const auto fullScale = float(countedScale);
    return RetWattHr2(&energy, &extension, &one, &fullScale, &span, &tick, &one);
}

// Converts the counters of a half-cycle that went in the direction of `mode`.
ChargeAndEnergy inUnitsOf(const CompileTarget &target, const CompileTarget &recorder,
                          ChargeAndEnergy counters, int range, Mode mode)
{
    const TAdvancedStartData place{.Range = u8(range), .StepTypeIndex = u8(mode)};
    const double from = countedFullScale(recorder, place, mode), to = countedFullScale(target, place, mode);
    // Without a full scale on either side there is no common unit, and the division below would
    // fail. The sums are then given up.
    if (from == 0 || to == 0)
        return {};
    // A count is worth its full scale times the tick length. From a scale of 10 to one of 5 with
    // equal ticks the share is 2, so 1000 becomes 2000.
    const double share = from * recorder.TickLength() / (to * target.TickLength());
    // Energy also depends on the voltage span, which may differ between the two, so it goes by way
    // of watt-hours.
    const base::WattTicks energy = base::WattHoursToTicks(target.TickLength(), to, target.voltageSpan(),
                                                          wattHoursOf(recorder, counters, from));
    return {platform::roundTo(double(counters.amp_ticks) * share).value_or(0), {energy.low, energy.high}};
}

} // namespace

void beginHalfCycle(chInfoType &block, int kind)
{
    const Mode next = directionOf(kind), last = directionOf(block.lastType);
    // A step without direction leaves lastType alone. In a discharge, a rest and a charge, the
    // half-cycle therefore turns at the charge and not at the rest.
    if (next == Mode::Idle || last == Mode::Idle || next == last)
        return;
    // The time must be handed on before it is cleared. The sums go the same way: those of the
    // present half-cycle become the last ones, and the present ones start empty.
    block.Lhc_time = block.hc_time;
    block.hc_time = 0;
    showSums(block, {}, {i64(block.hc_amp_ticks), {block.hc_watt_ticks, block.EXT_HC_WATT_TICKS}});
    // The mode is stored where a step kind is read back, which directionOf can only understand
    // while both use the same numbers for charge and discharge.
    block.lastType = u8(next);
}

chInfoType blockForCall(const chInfoType &present, const StepParam &next)
{
    // What isn't named here starts at zero, among it the step and the loop counts, so the called
    // procedure begins at its first step with no loop entered.
    chInfoType block{.cycle = present.cycle,
                     .test_time = present.test_time,
                     .step_time = keepsStepTime(next) ? present.step_time : 0,
                     .hc_time = present.hc_time,
                     .hc_amp_ticks = present.hc_amp_ticks,
                     .hc_watt_ticks = present.hc_watt_ticks,
                     .lastType = present.lastType,
                     .Lhc_time = present.Lhc_time,
                     .Lhc_amp_ticks = present.Lhc_amp_ticks,
                     .Lhc_watt_ticks = present.Lhc_watt_ticks,
                     .Rec_Number = present.Rec_Number,
                     .EXT_HC_WATT_TICKS = present.EXT_HC_WATT_TICKS,
                     .EXT_LAST_HC_WATT = present.EXT_LAST_HC_WATT,
                     .EXT_PREV_WATT = present.EXT_PREV_WATT};
    if (keepsCounters(next))
        setCounters(block, countersOf(present));
    // This comes last, since it moves the half-cycle sums that have just been copied from the
    // present block.
    beginHalfCycle(block, stepKindOf(next));
    return block;
}

chInfoType blockForReturn(const chInfoType &present, const chInfoType &atCall, const StepParam &next)
{
    chInfoType block = blockForCall(present, next);
    // A rest behind the call takes over the counters even if its options don't ask for it.
    if (stepKindOf(next) == StepKind::Rest)
        setCounters(block, countersOf(present));
    // The subroutine has used the step and the loop counts for itself, so they come from the time
    // of the call. One more than the call's step is the step behind it.
    block.Step = u8(atCall.Step + 1);
    for (std::size_t loop = 0; loop < loopLevels; ++loop)
        block.loopcount[loop] = atCall.loopcount[loop];
    return block;
}

void leaveWaveformCounters(chInfoType &block)
{
    // During a waveform the half-cycle fields hold its sums of charge and discharge. They would be
    // misread as half-cycles afterwards, so they are cleared and not carried.
    setCounters(block, withoutZeroPoint(countersOf(block)));
    clearHalfCycles(block);
}

chInfoType blockForJump(const chInfoType &last, const TAdvancedStartData &start)
{
    // Test time, cycle and record number stay as they were, since neither moveTo nor the lines
    // below touch them. The cycle in `start` isn't used for a jump.
    chInfoType block = last;
    moveTo(block, start);
    if (block.RF2 == StopReason::Paused) // or else a resume would leave the new step, too
        block.RF2 = StopReason::Suspended;
    block.step_time = block.watt_ticks = 0;
    block.amp_ticks = 0;
    block.EXT_WATT_TICKS = 0;
    return block;
}

chInfoType BuildAdvancedStartBlock(const CompileTarget &target, const TAdvancedStartData &start,
                                   const chInfoType &source, Mode lastFlow)
{
    constexpr char advancedStartTag = '4';
    const double tick = target.TickLength();
    const auto ticksOf = [&](double seconds) {
        // Tick lengths are in hundredths of a second: 60 seconds at length 2 are 3000 ticks. Where
        // roundTo has no value, the time is 0.
        return platform::roundTo<u64>(seconds * 100 / tick).value_or(0);
    };

    chInfoType block = source;
    setCounters(block, withoutZeroPoint(countersOf(block))); // the archived test may end in a waveform
    moveTo(block, start);
    // The test time never falls behind that of the source, even if a shorter one was entered.
    block.test_time = std::max(ticksOf(start.TestTime), u64(source.test_time));
    block.step_time = ticksOf(start.StepTime);
    block.cycle = start.Cycle;
    // A full scale of 0 means that the entered capacity and energy have no unit, so the source's
    // counters stay.
    if (const double fullScale = countedFullScale(target, start, lastFlow); fullScale != 0) {
        // An hour has 360000 hundredths of a second, and each tick at full scale counts 65535. A
        // capacity of 1 at tick length 1 and full scale 5 gives 360000 * 65535 / 5 = 4718520000.
        block.amp_ticks = platform::roundTo(start.Capacity * 360000 * 65535 / tick / fullScale).value_or(0);
        const base::WattTicks energy =
            base::WattHoursToTicks(tick, fullScale, target.voltageSpan(), start.Energy);
        block.watt_ticks = energy.low;
        block.EXT_WATT_TICKS = energy.high;
    }
    // These tell of the source's last record and not of the new start. Rec_Number is kept, so the
    // records count on from the source.
    block.RF1 = block.RF2 = block.SpareByte = 0;
    block.current = block.voltage = 0;
    block.aux_data = {};
    block.EV_Temp = block.EV_Hum = 0;
    block.Tag = advancedStartTag;
    return block;
}

void carryHalfCycles(chInfoType &block, const chInfoType &record, const CompileTarget &recorder,
                     const CompileTarget &target, Mode lastFlow)
{
    // Where the half-cycles would stand, a waveform has all that it has charged and discharged.
    if (formats::hasZeroPoint(countersOf(record)))
        return;
    // Only the length of a tick differs for times; full scales play no part.
    const auto timeOf = [&](u64 ticks) {
        return platform::roundTo<u64>(double(ticks) * recorder.TickLength() / target.TickLength())
            .value_or(0);
    };
    const Mode present = countedMode(Mode(record.RF1 & modeCodeMask), lastFlow);
    const int range = currentRangeOf(record.MRBstate);
    block.hc_time = timeOf(record.hc_time);
    block.Lhc_time = timeOf(record.Lhc_time);
    // The last half-cycle went the other way, so it is converted by the full scale of the opposite
    // direction. Charge and discharge may have different ones.
    showSums(block,
             inUnitsOf(target, recorder,
                       {i64(record.hc_amp_ticks), {record.hc_watt_ticks, record.EXT_HC_WATT_TICKS}}, range,
                       present),
             inUnitsOf(target, recorder,
                       {i64(record.Lhc_amp_ticks), {record.Lhc_watt_ticks, record.EXT_LAST_HC_WATT}}, range,
                       oppositeOf(present)));
    // Building the block has set a rest here. Without the recorded type the next change of
    // direction wouldn't close the half-cycle just carried over.
    block.lastType = record.lastType;
}

TAdvancedStartData advancedStartAt(const CompileTarget &recorder, const chInfoType &record, Mode lastFlow)
{
    // The reverse of BuildAdvancedStartBlock, in the recorder's units: ticks become seconds, and
    // counts become capacity and energy. Its result can therefore be offered as the start data for
    // going on where the record stands.
    const float tick = recorder.TickLength();
    TAdvancedStartData start{.TestTime = double(record.test_time) * tick / 100,
                             .StepTime = double(record.step_time) * tick / 100,
                             .Step = i16(record.Step + 1),
                             .Cycle = record.cycle & link::cycleMask,
                             .Range = u8(fullRangeCode - (record.MRBstate & 3)),
                             .StepTypeIndex = u8(record.RF1 & modeCodeMask)};
    for (std::size_t loop = 0; loop < loopLevels; ++loop)
        start.Loops[loop + 1] = u16(record.loopcount[loop]);
    // Needs the range and step type that were set above, since they choose the full scale.
    const auto fullScale = float(countedFullScale(recorder, start, lastFlow));
    const ChargeAndEnergy total = withoutZeroPoint(countersOf(record));
    // With the numbers from above, 4718520000 counts at tick length 1 and full scale 5 give a
    // capacity of 1 again. A full scale of 0 gives 0.
    start.Capacity = double(total.amp_ticks) * tick * fullScale / 65535 / 360000;
    start.Energy = float(wattHoursOf(recorder, total, fullScale));
    return start;
}

} // namespace engine::start
