#pragma once

#include "platform/result.h"

// Taking up a waveform again after its channel was stopped or its board reset.
namespace engine::start {

// Gives the board the marker steps and the block to go on with: the first for a channel in state Starting,
// else that of RestoreWaveformPosition. The step to go on at is WaveFormData::LastStep.
Result<void> reloadWaveform(int channel);

// Finds the level behind the one in which the data file ends, and takes the sums of charge and energy from
// there.
Result<void> RestoreWaveformPosition(int channel);

} // namespace engine::start
