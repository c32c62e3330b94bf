#pragma once

#include "engine/base/unit.h"
#include "records/status.h"

namespace engine::link {

Unit &waveformStepsUnit();

// The status of a channel that runs a waveform carries the steps of all channels of its board.
void noteWaveformSteps(int channel, const records::VBchInfoType &reading);
// Gives one channel of each such board its next block, if one is due; the channels take turns in being asked
// first. A block takes many frames with pauses between them, in which the other boards are polled.
void serveWaveforms();

} // namespace engine::link
