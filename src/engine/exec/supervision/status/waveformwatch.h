#pragma once

#include "engine/exec/supervision/pass.h"

namespace engine::exec {

// Adds what flowed since the last status to the charge or the discharge sums, and puts both into the status.
void sumWaveformCounters(Pass &pass);

// Sends the channel behind the last level with its next status. False when it plays no waveform.
bool leaveWaveform(int channel, int code);

} // namespace engine::exec
