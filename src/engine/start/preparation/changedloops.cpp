/*
 * Fits a channel's running status to a procedure that takes the place of the one it had.
 * enterChangedLoops compares the passes of the loops around the present step in both procedures
 * and corrects the counts that are left. beginHalfCycleBehindLoop looks ahead to the next working
 * step and turns the half-cycle if that step's direction asks for it.
 */
#include "engine/start/preparation/changedloops.h"

#include "engine/base/stores/procstore.h"
#include "engine/start/channel/singlestep.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/preparation/statusblocks.h"
#include "platform/bytes.h"

#include <type_traits>

namespace engine::start {
namespace {

using records::dlAlgParam;

// The array itself may lie unaligned.
constexpr int loopLevels = std::extent_v<decltype(records::chInfoType::loopcount)>;

// Of the loop of this level around `step`, from 0; 0 without one.
int passesAround(int step, int level, const auto &stepAt)
{
    // Going forward, the first mark of this level decides: its loop step means that `step` lies
    // inside, its Do step that another loop begins first, so that `step` lies outside.
    for (dlAlgParam each; stepAt(step, each); ++step) {
        const int kind = each.SType & records::modeCodeMask;
        if (kind == StepKind::Loop1 + level)
            return passesOf(each);
        if (kind == StepKind::Do1 + level)
            break;
    }
    return 0;
}

} // namespace

void enterChangedLoops(int channel, const CompiledProcedure &changed, records::chInfoType &status)
{
    const auto before = [&](int step, dlAlgParam &to) {
        return base::GetCompiledStep(channel, step, to) == 0;
    };
    const auto now = [&](int step, dlAlgParam &to) {
        if (step >= changed.stepCount)
            return false;
        to = changed.steps[step];
        return true;
    };
    for (int level = 0; level < loopLevels; ++level) {
        const int left = records::u16(status.loopcount[level]);
        const int had = passesAround(status.Step, level, before), has = passesAround(status.Step, level, now);
        // With 3 passes left, a change from 5 to 8 leaves 3 + 8 - 5 = 6. A change from 5 to 2
        // would leave 0, so the pass that is running still counts as 1. Only a loop that is gone
        // gets 0.
        if (left != 0 && had != 0)
            status.loopcount[level] = records::i16(has != 0 ? std::max(1, left + has - had) : 0);
    }
}

void beginHalfCycleBehindLoop(const CompiledProcedure &procedure, records::chInfoType &status)
{
    const std::span steps(procedure.steps.data(), std::size_t(procedure.stepCount));
    const auto exitOf = [&](int loopStep) {
        return platform::valueAt<records::dlERParam>(procedure.endArea, steps[loopStep].EndPtr).SGoto - 1;
    };
    // The walk gets a copy, so that the passes it takes on its way don't reach `status`.
    records::chInfoType ahead = status;
    CountedLoops counted{};
    const int next = walkToWorkingStep(steps, status.Step, ahead, counted, exitOf);
    if (next < procedure.stepCount)
        beginHalfCycle(status, steps[next].SType & records::modeCodeMask);
}

} // namespace engine::start
