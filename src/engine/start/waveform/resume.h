#pragma once

#include "platform/result.h"
#include "records/forward.h"

namespace engine::start {

// Gives a stopped channel's board the marker steps and the block to go on with: in state Starting the first,
// else that of the level in which the channel was stopped, or of the next if that is nearly over. The step to
// go on at is then WaveFormData::LastStep.
Result<void> reloadWaveform(int channel);

// From there the sums of both directions count on. `last` is the channel's last data point.
void restoreWaveformSums(int channel, const records::chInfoType &last);

} // namespace engine::start
