#pragma once

#include "platform/result.h"

namespace engine::start {

// Gives a stopped channel's board the marker steps and the block to go on with: in state Starting the first,
// else that of the level behind the one in which the channel was stopped. The step to go on at is then
// WaveFormData::LastStep.
Result<void> reloadWaveform(int channel);

// Takes the sums of charge and discharge from the test's last record.
void restoreWaveformSums(int channel);

} // namespace engine::start
