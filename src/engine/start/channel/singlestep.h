#pragma once

#include "records/forward.h"
#include "records/numbers.h"

#include <array>
#include <bitset>
#include <functional>
#include <span>
#include <vector>

// What a board that holds one step at a time gets of a compiled procedure.
namespace engine::start {

// For each level the Loop step, from 1, whose remaining passes the status counts; 0: unknown.
using CountedLoops = std::array<records::u8, 4>;

// Follows cycle, Do and Loop steps from `step` (from 0) and counts them in `status`. `loopExit` gives the
// step behind a finished loop. Returns the step that it arrives at, or one beyond `steps`.
// A loop may be left by an end: the next one of its level, and its own next turn in the loop around it, begin
// with all their passes. When a step outside leads back to its Do step, it goes on counting.
int walkToWorkingStep(std::span<const records::dlAlgParam> steps, int step, records::chInfoType &status,
                      CountedLoops &counted, const std::function<int(int loopStep)> &loopExit);

// A test that begins or goes on in the middle of a loop has the counts of that one.
void noteLoopsAround(std::span<const records::dlAlgParam> steps, int step, const records::chInfoType &status,
                     CountedLoops &counted);

records::u16 passesOf(const records::dlAlgParam &loop);

struct SingleStepEnds {
    std::vector<records::dlERParam> records;
    std::bitset<16> sent; // which of the step's ends are among them
};

// Of a step with current or at rest the board judges only the nearest time and voltage, and one report.
SingleStepEnds endsForBoard(int stepKind, int step, std::span<const records::dlERParam> conditions);

} // namespace engine::start
