#pragma once

#include "engine/exec/supervision/pass.h"

// The phases of a pass that follow a channel's status: waveforms, multi-level pulses, outputs, the current
// correction and the AC resistance.
namespace engine::exec {

// Comes first in every pass of a channel that runs a waveform. Leaves the waveform's own step in the status.
void trackWaveformStep(Pass &pass);
// Comes in every pass of such a channel that follows a status, whatever state the channel is in: a data point
// is recorded as this leaves it.
void correctStatus(Pass &pass);
// For channels that run a waveform, once `changes` is known.
void endWaveformWhenSettled(Pass &pass);
// Comes when the step has been loaded. Returns whether the start was tried.
bool startWaveformIfDue(Pass &pass);
// For a channel that still stands behind the last level although its waveform is over.
void leaveWaveformIfDue(Pass &pass);
// Comes when `changes` is not 0.
void updateImpedance(Pass &pass);

// Comes while a step is loaded, once its type is known.
void armFrontPorch(Pass &pass);
// Comes last when a step is loaded.
void SetAdjustTargetCurrent(int channel);

// Comes behind a fresh status that carries a test time.
void finishStatus(Pass &pass);

} // namespace engine::exec
