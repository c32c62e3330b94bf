/*
 * Turns the steps of a procedure into a table of board steps and one end area that holds their
 * ends and reports back to back. compileProcedure cuts the input at the first step without a
 * usable type; then, step by step, it works out the least range, fills the slot, appends the
 * conditions and checks the size. A step's EndPtr is the size of the end area at that moment, so
 * steps must be compiled in ascending order. The passes over the whole table follow once the last
 * slot is filled.
 */
#include "engine/start/compiler/compiler.h"

#include "engine/start/compiler/step/ranges.h"
#include "engine/start/compiler/step/step.h"
#include "engine/start/compiler/table/passes.h"

namespace engine::start {
namespace {

using namespace records;

// Takes the first slot that still holds 0. When the slots are full the list stays as it is and the
// step compiles normally.
void noteAdditionalLoopStep(const StepParam &step, int number, std::span<int> slots)
{
    const QString note = platform::fieldText(step.Listing);
    if (!note.contains(u"increment additional loop counter", Qt::CaseInsensitive)
        && !note.contains(u"IALC", Qt::CaseInsensitive))
        return;
    if (const auto slot = std::ranges::find(slots, 0); slot != slots.end())
        *slot = number;
}

bool endsProcedure(const StepParam &step)
{
    return isBlank(step.SType) || stepKindOf(step) == StepKind::None;
}

} // namespace

CompiledProcedure::CompiledProcedure()
{
    std::ranges::fill(platform::writableBytesOf(steps), emptySlotByte);
}

// `number` counts from 1. An entry of formulaTargets names the step that the formula in this place
// sets, or holds 0.
int leastRangeOf(const CompileTarget &target, std::span<const StepParam> steps,
                 std::span<const int> formulaTargets, int number)
{
    // After this cut a place in formulaTargets is also a valid index into steps.
    formulaTargets = formulaTargets.first(std::min(formulaTargets.size(), steps.size()));
    const auto hasFormula = [&](int step) {
        // False behind the last target, which also keeps steps[number] in bounds where the next
        // step is asked about.
        return step <= std::ssize(formulaTargets) && formulaTargets[step - 1] != 0;
    };
    // The step before a pulse runs in the same range.
    if (hasFormula(number) || (hasFormula(number + 1) && isPulse(stepKindOf(steps[number]))))
        return fullRangeCode;
    // Several formulas may set the same step, and the largest of their ranges counts. If steps 2
    // and 5 both have target 7, step 7 gets the larger of the two.
    int least = 0;
    for (int setter = 1; setter <= std::ssize(formulaTargets); ++setter) {
        if (formulaTargets[setter - 1] == number)
            least = std::max(least, rangeOfFormula(target, steps[setter - 1]));
    }
    return least;
}

// The new conditions start where the end area stops now, and they are appended only on success.
// The area must not grow between the two, or EndPtr would miss them.
Refusable<void> BuildBoardStepTable(const CompileTarget &target, const StepParam &step, int number,
                                    CompiledProcedure &procedure, int leastRange)
{
    noteAdditionalLoopStep(step, number, procedure.IalcSteps);
    procedure.playsWaveform |= stepKindOf(step) == StepKind::Waveform;
    return compileStep({.target = target, .Step = step, .StepNumber = number, .LeastRange = leastRange},
                       u16(procedure.endArea.size()))
        .map([&](const CompiledStep &compiled) {
            procedure.steps.at(number - 1) = compiled.step;
            procedure.endArea += compiled.ends;
        });
}

Refusable<CompiledStep> compileWaveformLevel(const CompileTarget &target, const StepParam &level,
                                             int position, u16 endPtr)
{
    return compileStep({.target = target, .Step = level, .StepNumber = position, .WaveformMode = true},
                       endPtr);
}

Refusable<void> checkTableSize(const CompileTarget &target, const CompiledProcedure &procedure, int number)
{
    constexpr int maxCompiledSteps = 127;
    constexpr qsizetype maxStepSizeOnType1 = 832;
    constexpr qsizetype maxSizeOnType3 = 5120;
    constexpr qsizetype maxSizeWithWaveform = markerEndPointer - sizeof(dlERParam); // which closes the table
    const qsizetype size = procedure.endArea.size();
    // What the last step added, so `number` must be the step compiled last. With EndPtr 4000 and a
    // size of 4900 it added 900 bytes, too many for type 1.
    if (target.isSystem(1) && size - procedure.steps.at(number - 1).EndPtr > maxStepSizeOnType1)
        return refusal(CompileEvent::StepTooLarge);
    const qsizetype room = target.isSystem(1, 2) ? maxPcEndAreaSize
                           : target.isSystem(3)  ? maxSizeOnType3
                                                 : maxEndAreaSize;
    // Step 128 is already in its slot when it is refused here. The table has 129 slots, so that
    // write and the closing EndPtr stay in bounds.
    if (number > maxCompiledSteps)
        return refusal(CompileEvent::TooLarge,
                       QString("A procedure may have %1 steps at most. Move some into a subroutine.")
                           .arg(maxCompiledSteps));
    if (size > room)
        return refusal(CompileEvent::TooLarge);
    // The flag stays set after the waveform's step, so this limit holds for the steps behind it
    // too.
    if (procedure.playsWaveform && size > maxSizeWithWaveform)
        return refusal(CompileEvent::TooLarge,
                       "A procedure with a waveform must have fewer ends and reports. "
                       "Move some of its steps into a subroutine.");
    return {};
}

Refusable<CompiledProcedure> compileProcedure(const CompileTarget &target, std::span<const StepParam> steps,
                                              const CallTable &calls, std::span<const int> formulaTargets)
{
    steps = {steps.begin(), std::ranges::find_if(steps, endsProcedure)};
    if (steps.empty())
        return refusal(CompileEvent::CouldNotCompile, "The procedure has no steps.");

    CompiledProcedure procedure;
    for (const StepParam &step : steps) {
        const int number = ++procedure.stepCount;
        const int leastRange = leastRangeOf(target, steps, formulaTargets, number);
        if (const Refusable<void> built = BuildBoardStepTable(target, step, number, procedure, leastRange);
            !built)
            return refusal(built.error(), CompileEvent::CouldNotCompile);
        if (const Refusable<void> fits = checkTableSize(target, procedure, number); !fits)
            return tl::unexpected(fits.error());
    }
    // Closes the last list: a step's conditions reach from its own EndPtr to that of the next
    // slot.
    procedure.steps[procedure.stepCount].EndPtr = u16(procedure.endArea.size());

    if (const Refusable<void> linked = LinkLoopSteps(procedure); !linked)
        return refusal(linked.error(), CompileEvent::CouldNotCompile);
    AdjustPulseVoltageLimits(procedure);
    SetCallStepModes(procedure, target, calls);
    // The table is moved out only when the check passes, so nothing may use `procedure` after
    // this.
    return CheckOneTickRangeChange(procedure).map([&] { return std::move(procedure); });
}

} // namespace engine::start
