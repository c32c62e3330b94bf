#pragma once

#include "engine/base/unit.h"
#include "records/status.h"

namespace engine::link {

Unit &waveformStepsUnit();

// With the status of a channel that runs a waveform. On a board of the second generation that carries the
// steps of all its channels.
void noteWaveformSteps(int channel, const records::VBchInfoType &reading);
// Gives one channel of each such board its next block, if one is due; the channels take turns in being asked
// first. A block takes many frames with pauses between them, in which the other boards are polled.
void serveWaveforms();

} // namespace engine::link
