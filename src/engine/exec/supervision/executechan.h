#pragma once

#include "engine/base/neighbours/exec.h"
#include "engine/exec/supervision/pass.h"

namespace engine::exec {

// The PC's part in a channel's step. Every pass loads a step that has begun. After a status it then follows
// waveforms and counters; otherwise it checks safety, ends and reports and runs the step's function.
// What goes wrong is logged and ends the pass.
void ExecuteChanLocal(Pass &pass);

// Called by the poll, behind a status or a data point of the channel.
neighbours::StepPass ExecuteChan(int channel, bool isDataPoint);
// Called by the poll of a smart-battery board.
void superviseChan(int channel);

} // namespace engine::exec
