#pragma once

#include "engine/base/unit.h"
#include "records/forward.h"

namespace engine::link {

Unit &waveformStepsUnit();

// To be called with the status of a channel that runs a waveform. On a board of the second generation that
// carries the steps of all its channels.
void noteWaveformSteps(int channel, const records::VBchInfoType &reading);
// Gives a channel its next block, and returns false if none is due; the boards and their channels take turns
// in being asked first. A block takes many frames with pauses between them, in which the other boards are
// polled.
bool serveWaveform();

} // namespace engine::link
