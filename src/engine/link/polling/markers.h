#pragma once

#include "records/status.h"

namespace engine::link {

// The status of a channel that runs a waveform carries the steps of all channels of its board. Gives one of
// them its next block, if one is due; the channels take turns in being asked first.
void serveWaveforms(int channel, const records::VBchInfoType &reading);

} // namespace engine::link
