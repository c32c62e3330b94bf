/*
 * Works in two passes that each walk the whole procedure. checkLoopPairs matches Do and Loop steps
 * and writes TypeErr, clearing it again when a pair closes, so it has to run before other checks
 * that write TypeErr. checkGotos measures how deep each step lies in loops and then judges the
 * GOTO of every end slot, overwriting GotoErr, so checks that add their own jump codes have to
 * come later.
 */
#include "platform/texts/text.h"
#include "procedure_editor/check/rules.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/vocabulary/endkinds.h"

// Where a procedure goes: its loops and its GOTOs.
namespace editor {
namespace {

constexpr ErrorMark fine = 0;

// For each step, how many loops are open before it.
std::vector<int> nestingDepths(const CheckedSteps &steps)
{
    std::vector<int> depths;
    for (int index = 0, depth = 0; index <= steps.last(); ++index) {
        depths.push_back(depth);
        // A Do step has the depth outside its loop and a Loop step the depth inside: Do, Charge,
        // Loop, Rest gives 0, 1, 1, 0. The floor of zero keeps a Loop without a Do from spoiling
        // the steps after it.
        depth =
            std::max(depth + doSteps.contains(steps.type(index)) - loopSteps.contains(steps.type(index)), 0);
    }
    return depths;
}

bool entersLoop(std::span<const int> depths, int from, int to)
{
    // Comparing the two ends alone would miss a jump from one loop into another of equal depth.
    // With depths 0, 1, 1, 0, 1, 1 a jump from step index 1 to 4 passes a 0 on its way, which is
    // below the target's 1, so it enters a loop. Jumping out of a loop, or to its Do, doesn't.
    const auto way = depths.subspan(size_t(std::min(from, to)), size_t(std::abs(to - from) + 1));
    return std::ranges::min(way) < depths[size_t(to)];
}

ErrorMark gotoMark(const CheckedSteps &steps, std::span<const int> depths, int StepNum, const EndSlot &end)
{
    using namespace mark::jump;
    const StepKind type = steps.type(StepNum);
    const bool hasEnd = end.EndType != EndKind::None;
    const int target = end.EndGoto;
    if (!end.ErrGoto.isEmpty() && !platform::trim(end.ErrGoto).isEmpty())
        return OutOfRange;
    if (type == StepKind::End)
        return fine;
    if (target == noGoto)
        return hasEnd ? Missing : fine;
    if (isTrayAction(target))
        return fine;
    // A formula may stop the channel so, but in other steps its copy would begin the procedure anew.
    if (target == StepNum && (end.EndType != EndKind::Function || end.ChanSafetyEnds))
        return ToItself;
    // Has to precede the reading of the target's type, which needs an index within the procedure.
    if (target >= records::maxProcedureSteps)
        return OutOfRange;
    if (steps.type(target) == StepKind::None)
        return ToEmptyStep;
    // Going on to the next step is right for any type, so the waveform and loop rules below see
    // real jumps only.
    if (target == StepNum + 1)
        return fine;
    if (type == StepKind::ZodeZaro)
        return hasEnd ? MustBeNext : OutOfRange;
    if (steps.type(target) == StepKind::ZodeZaro && !isNextGeneration())
        return IntoWaveform;
    if (loopSteps.contains(type))
        return AfterLoop;
    return entersLoop(depths, StepNum, target) ? IntoLoop : fine;
}

} // namespace

// Pairs are counted by depth: Do1, Do2, Loop1, Loop2 passes.
void checkLoopPairs(CheckedSteps &steps)
{
    std::map<int, int> openDoOfLevel;
    int depth = 0;
    for (int index = 0; index <= steps.last(); ++index) {
        const int level = LoopLevel(steps.type(index));
        if (doSteps.contains(steps.type(index))) {
            // A level that is already open isn't replaced, so the first Do stays the one to be
            // closed. Each Do that opens is marked as lacking its Loop until one comes, which
            // leaves the mark on those still open at the end.
            const bool opens = openDoOfLevel.emplace(level, index).second;
            steps.marks(index).TypeErr = opens ? mark::type::DoWithoutLoop : mark::type::NestedInItself;
            depth += opens;
        } else if (level != 0 && depth == 0) {
            steps.marks(index).TypeErr = mark::type::LoopWithoutDo;
        } else if (level != 0) {
            // In Do1, Do2, Loop1, Loop2 the depth runs 1, 2, 1, 0 and both marks are cleared. In
            // Do1, Loop2 the Do keeps its mark and the Loop gets none.
            --depth;
            if (const auto opened = openDoOfLevel.extract(level))
                steps.marks(opened.mapped()).TypeErr = fine;
        }
    }
}

void checkGotos(CheckedSteps &steps)
{
    const std::vector<int> depths = nestingDepths(steps);
    for (int index = 0; index <= steps.last(); ++index) {
        for (int slot = 0; slot < endSlots; ++slot)
            steps.marks(index).GotoErr[slot] = gotoMark(steps, depths, index, steps[index].Ends[slot]);
    }
}

} // namespace editor
