#pragma once

#include "engine/exec/supervision/pass.h"

// The phases of a pass that follow a channel's status: waveforms, multi-level pulses, outputs, the current
// correction and the AC resistance.
namespace engine::exec {

// First in every pass of a channel that runs a waveform. Leaves the waveform's own step in the status.
void trackWaveformStep(Pass &pass);
// For the same channels in every pass that follows a status, whatever state they are in: a data point is
// recorded as this leaves it.
void correctStatus(Pass &pass);
// For channels that run a waveform, once `changes` is known.
void endWaveformWhenSettled(Pass &pass);
// After the step has been loaded. True when the start was tried.
bool startWaveformIfDue(Pass &pass);
// For a channel that still stands behind the last level although its waveform is over.
void leaveWaveformIfDue(Pass &pass);
// When `changes` is not 0.
void updateImpedance(Pass &pass);

// While a step is loaded, once its type is known.
void armFrontPorch(Pass &pass);
// Last when a step is loaded.
void SetAdjustTargetCurrent(int channel);

// After a fresh status that carries a test time.
void finishStatus(Pass &pass);

} // namespace engine::exec
