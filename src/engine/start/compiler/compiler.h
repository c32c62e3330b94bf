#pragma once

#include "engine/start/compiler/target.h"
#include "records/forward.h"
#include "records/numbers.h"
#include "records/procedures/compiled.h"
#include "records/procedures/stepkind.h"

#include <QByteArray>

#include <map>
#include <span>

// Turns a procedure into the tables that a board runs. It reads nothing but its arguments and logs nothing.
namespace engine::start {

// What no step has written holds this byte, which the board reads as the end of the procedure.
inline constexpr records::u8 emptySlotByte = 7;
inline constexpr int stepSlots = 129;
inline constexpr qsizetype maxEndAreaSize = 29632; // up to the power-safety block in the board's memory
// On the steps with these ends a channel waits for its procedure behind a waveform.
inline constexpr records::u16 markerEndPointer = 26880;
inline constexpr qsizetype maxPcEndAreaSize = 32001; // system types 1 and 2, whose boards get step after step
// In a time end that is never met. The low half alone would be over within 25 days at ticks of a millisecond.
inline constexpr records::i64 highHalfOfNever = 0x7FFF'0000'0000;

using records::autoRangeBit;

struct CompiledProcedure {
    CompiledProcedure();

    std::array<records::dlAlgParam, stepSlots> steps; // the slot behind the last step has an EndPtr too
    int stepCount = 0;
    bool playsWaveform = false;
    QByteArray endArea;
    std::array<int, 4> IalcSteps{}; // the steps that increment the additional loop counter; 0 is free
    // The rates are those of all that the procedure calls too, so the caller enters them.
    float MaxStepsPerSec = 0;
    float MaxDataRate = 0; // records a second
};

// How a called waveform or procedure begins.
struct CallStart {
    int mode = StepKind::None;
    int range = fullRangeCode;
};

// By the index of the calling step.
using CallTable = std::map<int, CallStart>;

// `steps` begins with step 1. A step without a type ends the procedure. `formulaTargets` holds for each step
// what formulaTargetOf says; without it no formula sets a pulse or another step.
Refusable<CompiledProcedure> compileProcedure(const CompileTarget &target,
                                              std::span<const records::StepParam> steps,
                                              const CallTable &calls = {},
                                              std::span<const int> formulaTargets = {});

// The range that step `number` needs at least, for what formulas will set. 0: none sets it.
int leastRangeOf(const CompileTarget &target, std::span<const records::StepParam> steps,
                 std::span<const int> formulaTargets, int number);

// Compiles step `number`, counted from 1, into its slot and appends its conditions to the end area.
// After a refusal `procedure` is of no further use.
Refusable<void> BuildBoardStepTable(const CompileTarget &target, const records::StepParam &step, int number,
                                    CompiledProcedure &procedure, int leastRange = 0);

// Whether the board still has room now that step `number` is compiled.
Refusable<void> checkTableSize(const CompileTarget &target, const CompiledProcedure &procedure, int number);

struct CompiledStep {
    records::dlAlgParam step{};
    QByteArray ends; // what belongs at step.EndPtr
};

// A level needs neither to be a rest in the first position nor to have an upper voltage end.
Refusable<CompiledStep> compileWaveformLevel(const CompileTarget &target, const records::StepParam &level,
                                             int position, records::u16 endPtr);

} // namespace engine::start
