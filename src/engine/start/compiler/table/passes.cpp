/*
 * Goes over the compiled procedure again for what depends on more than one step. Each step's
 * EndPtr is a byte offset into the shared endArea, and its conditions reach up to the EndPtr of
 * the next step. The passes read conditions as copies and write them back in place, so no offset
 * moves. LinkLoopSteps and CheckOneTickRangeChange can refuse the procedure; the other two only
 * adjust it.
 */
#include "engine/start/compiler/table/passes.h"

#include "engine/start/compiler/conditions/pulse.h"
#include "engine/start/compiler/step/codes.h"
#include "engine/start/compiler/step/ranges.h"
#include "engine/start/compiler/step/setpoints.h"
#include "records/procedures/compiled.h"
#include "records/procedures/endkinds.h"
#include "records/procedures/rows.h"
#include "records/status.h"

namespace engine::start {
namespace {

using namespace records;
using link::isOneOf;

constexpr qsizetype conditionSize = sizeof(dlERParam);
constexpr int lastCallIndex = 125;

int codeAt(const CompiledProcedure &procedure, int index)
{
    return procedure.steps[index].SType & modeCodeMask;
}

// The ends and reports of one step, with their terminators.
std::vector<dlERParam> conditionsOf(const CompiledProcedure &procedure, int index)
{
    const dlAlgParam &step = procedure.steps[index];
    // In automatic range the conditions of these kinds come after a PerRangeBlock of 64 bytes.
    // With an EndPtr of 100 the first one is at 164; reading at 100 would take range codes for a
    // condition.
    qsizetype offset = step.EndPtr;
    if ((step.SType & autoRangeBit)
        && isOneOf(codeAt(procedure, index), StepKind::Charge, StepKind::Discharge, StepKind::ScanDischarge))
        offset += sizeof(PerRangeBlock);

    std::vector<dlERParam> conditions;
    // The last step needs an entry behind it as well, whose EndPtr marks the end of its
    // conditions.
    for (; offset < procedure.steps[index + 1].EndPtr; offset += conditionSize)
        conditions.push_back(platform::valueAt<dlERParam>(procedure.endArea, offset));
    return conditions;
}

std::vector<dlERParam> endsOf(const CompiledProcedure &procedure, int index)
{
    std::vector<dlERParam> ends = conditionsOf(procedure, index);
    // Cuts at the first terminator, which also drops the reports behind it.
    ends.erase(std::ranges::find(ends, u8(EndKind::None), &dlERParam::SType), ends.end());
    return ends;
}

void changeCondition(CompiledProcedure &procedure, qsizetype offset, const auto &change)
{
    auto condition = platform::valueAt<dlERParam>(procedure.endArea, offset);
    change(condition);
    // Puts back as many bytes as it takes out, so every EndPtr stays valid.
    procedure.endArea.replace(offset, conditionSize, platform::bytesOf(condition));
}

// Counts open loops from the Do step at start. For Do, Do, Loop, Loop from index 0 the depth goes
// 1, 2, 1, 0 and the result is 3. Without a matching Loop step the search ends at the last place
// in the table.
int matchingLoopEnd(const CompiledProcedure &procedure, int start)
{
    int index = start;
    for (int depth = 1; depth > 0 && index < maxProcedureSteps - 1;) {
        const int code = codeAt(procedure, ++index);
        depth += isDo(code) - isLoop(code);
    }
    return index;
}

int presetRange(const CompileTarget &target, int range)
{
    if (range == autoRangeCode)
        return fullRangeCode;
    // Climbs to the next range that the channel has: if 2 and 3 are missing, 2 becomes 4.
    while (!hasRange(target, range))
        ++range;
    return range;
}

} // namespace

Refusable<void> LinkLoopSteps(CompiledProcedure &procedure)
{
    constexpr std::size_t linkedLevels = 4;
    std::vector<u16> links; // of the open loops: the index of the Do step above that of the Loop step
    for (int index = 0; index < procedure.stepCount; ++index) {
        // The high byte holds the Do step and the low byte its Loop step: 2 and 5 give 0x0205.
        if (isDo(codeAt(procedure, index)))
            links.push_back(u16(index << 8 | matchingLoopEnd(procedure, index)));
        if (!isLoop(codeAt(procedure, index)))
            continue;
        if (links.empty())
            return tl::unexpected(Refusal{.step = index + 1, .sentence = "This Loop step has no Do step."});
        if (links.size() <= linkedLevels) {
            changeCondition(procedure, procedure.steps[index].EndPtr, [&](dlERParam &end) {
                // Level 0 gets the outermost loop. When fewer than four are open, the innermost
                // fills the rest: two loops give links 0, 1, 1, 1.
                for (std::size_t level = 0; level < linkedLevels; ++level)
                    end.WorkArea[level] = links[std::min(level, links.size() - 1)];
            });
        }
        // Closed only after its links are written, as the Loop step belongs to the loop that it
        // ends.
        links.pop_back();
    }
    return {};
}

void AdjustPulseVoltageLimits(CompiledProcedure &procedure)
{
    constexpr int reduction = 250; // 0.1 in the word's unit of 0.0004
    for (int index = 0; index + 1 < procedure.stepCount; ++index) {
        if (codeAt(procedure, index) != StepKind::PulseDischarge
            || codeAt(procedure, index + 1) != StepKind::PulseDischarge)
            continue;
        // The first condition stands for the whole level, both here and in the step being changed.
        const auto next = platform::valueAt<dlERParam>(procedure.endArea, procedure.steps[index + 1].EndPtr);
        changeCondition(procedure, procedure.steps[index].EndPtr, [&](dlERParam &end) {
            // Levels in the same range need no relay change and keep their time.
            if (end.SType == EndKind::PulseLow && end.Oper == multiLevelPulseOper && end.Range != next.Range)
                end.WorkArea[PulseWord::OnTime] =
                    u16(std::max(end.WorkArea[PulseWord::OnTime] - reduction, 0));
        });
    }
}

void SetCallStepModes(CompiledProcedure &procedure, const CompileTarget &target, const CallTable &calls)
{
    if (!target.isSystem(0))
        return;
    // The body also looks at index + 1, so the entry behind the step must be readable.
    for (int index = 0; index < procedure.stepCount && index <= lastCallIndex; ++index) {
        const bool isCall = calls.contains(index);
        // A Rest step matters only if it is itself in the call table or stands right before a
        // Subroutine step.
        if (codeAt(procedure, index) != StepKind::Rest
            || (!isCall && codeAt(procedure, index + 1) != StepKind::Subroutine))
            continue;

        // A waveform's step waits itself; for a subroutine the rest before the call does.
        const auto entry = calls.find(isCall ? index : index + 1);
        const CallStart call = entry == calls.end() ? CallStart{} : entry->second;
        dlAlgParam &step = procedure.steps[index];
        step.ILim = step.VLim = 0;
        // Keeps the flags in the high byte, except automatic range, and puts the called mode in
        // place of the Rest code.
        if (isOneOf(call.mode, StepKind::Charge, StepKind::Discharge)) {
            // No current flows. In automatic range the board would take the step's ends for range codes.
            step.SType = u16((step.SType & 0xFF00 & ~autoRangeBit) | call.mode);
            step.PLim = step.RLim = largestCode32;
        }
        const u8 range = rangeByte(presetRange(target, call.range));
        // Starts right at EndPtr, since a Rest step has no PerRangeBlock. Terminators and reports
        // get the range too.
        for (qsizetype offset = step.EndPtr; offset < procedure.steps[index + 1].EndPtr;
             offset += conditionSize)
            changeCondition(procedure, offset, [&](dlERParam &condition) { condition.Range = range; });
    }
}

Refusable<void> CheckOneTickRangeChange(const CompiledProcedure &procedure)
{
    std::vector<std::vector<dlERParam>> ends;
    for (int index = 0; index < procedure.stepCount; ++index)
        ends.push_back(endsOf(procedure, index));

    const auto lastsOneTick = [](const dlERParam &end) {
        // Value counts ticks here, so 1 is the shortest step time.
        return end.SType == EndKind::StepTime && end.Value == 1;
    };
    for (int index = 0; index < procedure.stepCount; ++index) {
        if (std::ranges::none_of(ends[index], lastsOneTick))
            continue;
        // SGoto counts steps from 1: the step at index 4 is reached by a goto of 5.
        const auto leadsHere = [&](const dlERParam &end) { return end.SGoto == index + 1; };
        for (const std::vector<dlERParam> &source : ends) {
            // Neither front() can meet an empty list: one holds the end that leads here, the other
            // the one-tick end. The first end's range counts as that of its step.
            if (std::ranges::any_of(source, leadsHere) && source.front().Range != ends[index].front().Range)
                return tl::unexpected(
                    Refusal{.events = {CompileEvent::RangeChangeInOneTickStep}, .step = index});
        }
    }
    return {};
}

} // namespace engine::start
