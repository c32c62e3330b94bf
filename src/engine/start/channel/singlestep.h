#pragma once

#include "records/procedures/compiled.h"
#include "records/status.h"

#include <bitset>
#include <functional>
#include <span>
#include <vector>

// What a board that holds one step at a time gets of a compiled procedure.
namespace engine::start {

// Follows cycle, Do and Loop steps from `step` (from 0) and counts them in `status`. `loopExit` gives the
// step behind a finished loop. Returns the step that it arrives at, or one beyond `steps`.
int walkToWorkingStep(std::span<const records::dlAlgParam> steps, int step, records::chInfoType &status,
                      const std::function<int(int loopStep)> &loopExit);

records::u16 passesOf(const records::dlAlgParam &loop);

struct SingleStepEnds {
    std::vector<records::dlERParam> records;
    std::bitset<16> sent; // which of the step's ends are among them
};

// Of a step with current or at rest the board judges only the nearest time and voltage, and one report.
SingleStepEnds endsForBoard(int stepKind, int step, std::span<const records::dlERParam> conditions);

} // namespace engine::start
