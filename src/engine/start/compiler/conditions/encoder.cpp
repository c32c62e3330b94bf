/*
 * Encodes one end or report into its record. EncodeStepLimits writes kind, operator and range,
 * reads the value, asks checkAvailable whether this channel can judge the condition, and leaves
 * the rest to encodeValue. That one replaces what the PC judges by a stand-by condition, and sends
 * the other kinds to the encoders for loops, pulses, impedance, digital inputs or plain
 * quantities. Some of these write to the shared context as well, so the order of a step's entries
 * matters.
 */
#include "engine/start/compiler/conditions/encoder.h"

#include "engine/link/commands/outputs.h"
#include "engine/link/vocabulary.h"
#include "engine/start/compiler/conditions/pulse.h"
#include "engine/start/compiler/conditions/quantities.h"
#include "engine/start/compiler/pctasks.h"
#include "engine/start/compiler/step/codes.h"
#include "engine/start/compiler/step/ranges.h"
#include "platform/texts/numbers.h"

namespace engine::start {
namespace {

using namespace records;
using namespace EndKind;
using link::isOneOf;
namespace Event = CompileEvent;

// One below the largest i32, so that the low half of `never` is still a positive 32-bit number.
constexpr i64 longestReportInterval = std::numeric_limits<i32>::max() - 1; // in ticks
// The value of an end that the PC judges.
constexpr i64 never = highHalfOfNever | longestReportInterval;

// The text of these kinds is no number, so it must not pass through context.value, which could
// refuse it.
bool holdsText(int kind)
{
    return isOneOf(pcTaskOf(kind), PcTask::Formula, PcTask::Action);
}

// For an end the settings, the step and the operator decide too; for a report the kind alone does.
PcTask taskOf(const StepCompileContext &context, const Condition &condition)
{
    return condition.isEnd ? pcTaskOf(context.target.settings, context.Step, condition.kind, condition.oper)
                           : pcTaskOf(condition.kind);
}

// Time reports of 100 and 500 ticks give 500. One shorter than a tick counts as 1, so that it
// isn't mistaken for no report at all. Without a time report, or with one too long to round, the
// longest interval stands in.
i64 LongestReportInterval(const StepCompileContext &context)
{
    double longest = 0;
    for (const ReportParam &report : context.Step.Report) {
        if (endKindOf(report.SType) == StepTime)
            longest = std::max({longest, ticksOf(context, timeIn(report.Value)), 1.0});
    }
    return longest > 0 ? platform::roundTo(longest).value_or(longestReportInterval) : longestReportInterval;
}

// Overwrites kind, operator and value, so it must run after EncodeStepLimits has set them. An end
// becomes a step time that is never reached. A report becomes a step time from system type 7 on,
// and a cycle number of 0 below that.
void SetPcSideEnd(const StepCompileContext &context, bool isEnd, dlERParam &Er)
{
    constexpr int firstSystemWithTimeReports = 7;
    const bool byTime = isEnd || context.target.settings.SystemType >= firstSystemWithTimeReports;
    Er.SType = byTime ? StepTime : CycleNumber;
    Er.Oper = Operator::Equal;
    Er.Value = isEnd ? never : byTime ? LongestReportInterval(context) : 0;
}

Refusable<void> checkAvailable(const StepCompileContext &context, const Condition &condition)
{
    constexpr double shortestHalfCycleTickMs = 1.25;
    const CompileTarget &target = context.target;
    const int kind = condition.kind;
    const std::optional<int> auxKind = auxKindOf(kind);
    // Kinds without an auxiliary input get 1, which passes the test below.
    const double auxInput = auxKind ? std::nearbyint(numberIn(condition.text)) : 1;
    if (auxInput < 1)
        return refusal("An end or report on an auxiliary input must name the input, from 1.");
    const bool countsHalfCycles =
        (kind >= HalfCycleAmpHours && kind <= LastHalfCycleWattHours) || kind == HalfCycleTime;
    // The conditions are evaluated before firstBroken sees them, so each must guard itself, as
    // `auxKind &&` does before the dereference. A TickLength of 1 in a group of 8 gives 1 / 8 * 10
    // = 1.25, which is just long enough for half cycles.
    return firstBroken(
        {{countsHalfCycles && double(context.TickLength) / target.TickGroup() * 10 < shortestHalfCycleTickMs,
          Event::HalfCycleEndOnFastTick},
         {auxKind && auxInput > target.auxInputs.at(*auxKind), Event::TooFewAuxInputs},
         {kind == ThermocoupleT, Event::ThermocoupleT},
         {kind == MaxRate && (condition.isEnd || condition.index != 0), Event::MaxRateNotFirst},
         {kind == MaxRate && !(target.isSystem(0) && target.isBoard(3, 4)), Event::MaxRateBoard},
         {isOneOf(kind, SetSmb, SmbExtended) && target.SMBbrd == 0, Event::NoSmartBattery}});
}

// The count takes the place of the step's voltage limit, so the step must have no use for that.
Refusable<void> encodeLoopCount(StepCompileContext &context, double count)
{
    if (!isLoop(context.StepType) && !context.is(StepKind::Rest))
        return refusal("A loop count belongs in a Loop step.");
    // The count goes into the step, not the record, whose Value this leaves alone.
    return toWord(count, "A loop count").map([&](u16 word) { context.StepAlg.VLim = word; });
}

// The settings of an impedance step stand in the values of the ends that follow.
Refusable<void> encodeImpedance(const StepCompileContext &context, const Condition &condition, dlERParam &Er)
{
    constexpr i64 inCharge = 1 << 16;
    // The value of the end that stands `distance` places behind this one, or 0 behind the list's
    // last.
    const auto number = [&](std::size_t distance) {
        const std::size_t index = condition.index + distance;
        return index < context.Step.Ends.size() ? numberIn(context.Step.Ends[index].Value) : 0;
    };
    // The record's order differs from that of the ends: third, second, first, fourth, fifth.
    std::array words = {number(2), number(1), number(0), number(3), number(4)};
    if (condition.kind == Repetitions) {
        Er.Oper = Operator::Minus;
        Er.Value = context.is(StepKind::ChargeImpedance) ? inCharge : 0;
    } else {
        // An Impedance end splits its own value instead: 12.5 gives 12 in the third word and 0.5 *
        // 10000 = 5000 in the fourth.
        words[3] = std::modf(number(0), &words[2]) * 10000;
        words[4] = 0;
    }
    for (std::size_t index = 0; index < words.size(); ++index) {
        const Refusable<u16> word = toWord(words[index], "A setting of an impedance step");
        if (!word)
            return tl::unexpected(word.error());
        Er.WorkArea[index] = *word;
    }
    return {};
}

Refusable<void> encodeValue(StepCompileContext &context, const Condition &condition, double value,
                            dlERParam &Er)
{
    // Digital inputs keep their place, with a pattern that no line is part of.
    if (!isOneOf(taskOf(context, condition), PcTask::None, PcTask::DigitalInputs)) {
        // Nothing of the condition's text reaches the record.
        SetPcSideEnd(context, condition.isEnd, Er);
        return {};
    }
    switch (condition.kind) {
    case LoopCount:
        return encodeLoopCount(context, value);
    case PulseLow:
        return encodePulseEnd(context, Er);
    case Repetitions:
    case Impedance:
        return encodeImpedance(context, condition, Er);
    case DigitalInput:
        Er.Value = boardPattern(context.target, condition.text, context.target.settings.SW_DIG_IN_Boards);
        return {};
    default:
        // Joined with |=, so a later end doesn't clear what an earlier one set.
        context.VoltageGeEnd |= condition.kind == Voltage && condition.oper == Operator::AtLeast;
        return encodeQuantity(context, condition, value, Er);
    }
}

} // namespace

u16 boardPattern(const CompileTarget &target, std::span<const char> pattern, int softwareBoards)
{
    return link::ParseDigitalMask(
        pcServesLines(target.settings, softwareBoards) ? QString("XXXXXXXX") : platform::fieldText(pattern));
}

Refusable<void> EncodeStepLimits(StepCompileContext &context, const Condition &condition, dlERParam &Er)
{
    // These come first because the encoders below may replace them: a condition for the PC changes
    // its kind, a pulse or a repetition its operator.
    Er.SType = u8(condition.kind);
    Er.Oper = u8(condition.oper);
    Er.Range = rangeByte(context);
    // A time is read as a value too, which refuses "5 min" before it becomes five seconds. What is no end
    // ends the list: the address "0x160E" of a refresh step is no value.
    const bool holdsValue = condition.kind != None && !holdsText(condition.kind);
    // The order settles which refusal is reported: an unreadable value before a condition that the
    // channel lacks.
    return (holdsValue ? context.value(condition.text) : 0.0).and_then([&](double value) {
        return checkAvailable(context, condition).and_then([&] {
            return encodeValue(context, condition, value, Er);
        });
    });
}

} // namespace engine::start
