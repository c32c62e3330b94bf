#pragma once

#include "engine/base/neighbours/start.h"
#include "engine/base/unit.h"

namespace engine::start {

using neighbours::ForceMode;

Unit &forceStepUnit();

// For boards that hold one step at a time: follows cycle, Do and Loop steps from `step` (counted from 0) and
// sends the step that it arrives at. False at the end of the procedure, and when the board didn't take it.
bool ForceChannelToStep(int channel, int step, ForceMode mode);

// For a step that the last run of the program has sent: the channel is in it, and nothing is sent.
void takeUpNextStep(int channel, int step);

// For a procedure that was read anew while the board holds a step of it: the program doesn't judge the ends
// that the board judges, or both would end the step.
void noteEndsOnBoard(int channel);

} // namespace engine::start
