#pragma once

#include "engine/start/compiler/step/context.h"

namespace engine::start {

// Sets RangeCode and StepRangeRatio.
Refusable<void> chooseRange(StepCompileContext &context);

// Forces or refuses what the board's construction demands.
Refusable<void> fitRangeToBoard(StepCompileContext &context);

// Of a step that has a formula.
int rangeOfFormula(const CompileTarget &target, const records::StepParam &step);

bool hasRange(const CompileTarget &target, int range);

// A range as conditions carry it to the board.
records::u8 rangeByte(int range);
records::u8 rangeByte(const StepCompileContext &context);

// Has the small range of system type 4 used wherever it suffices, and raises a set point that the channel
// can't hold to the smallest that it can. What a formula sets may need `leastRange`.
void ChooseSystemType4Range(const CompileTarget &target, records::StepParam &step, int leastRange = 0);

} // namespace engine::start
