#pragma once

#include "engine/start/compiler/steptext.h"
#include "records/channel.h"
#include "records/compiled.h"
#include "records/stepparam.h"
#include "records/system.h"

#include <QByteArray>

#include <span>

// Turns a procedure into the tables that a board runs. It reads nothing but its arguments and logs nothing.
namespace engine::start {

// The channel for which a procedure is compiled.
struct CompileTarget {
    records::TSystemRecord settings{};
    records::TVBChParm channel{};
    records::TVBExtParam ext{};
    records::TVBBrdTypeStruct board{};
    Rates rates;
};

// What no step has written holds this byte, which the board reads as the end of the procedure.
inline constexpr records::u8 emptySlotByte = 7;
inline constexpr int stepSlots = 129;
inline constexpr qsizetype maxEndAreaSize = 29632; // up to the power-safety block in the board's memory

struct CompiledProcedure {
    CompiledProcedure();

    std::array<records::dlAlgParam, stepSlots> steps; // the slot behind the last step has an EndPtr too
    int stepCount = 0;
    QByteArray endArea;
    std::array<int, 4> IalcSteps{}; // the steps that increment the additional loop counter; 0 is free
    float MaxStepsPerSec = 0;
    float MaxDataRate = 0; // records a second
};

// `steps` begins with step 1.
Refusable<CompiledProcedure> compileProcedure(const CompileTarget &target,
                                              std::span<const records::StepParam> steps);

// Compiles step `number`, counted from 1, into its slot and appends its conditions to the end area.
// After a refusal `procedure` is of no further use.
Refusable<void> BuildBoardStepTable(const CompileTarget &target, const records::StepParam &step, int number,
                                    CompiledProcedure &procedure);

} // namespace engine::start
