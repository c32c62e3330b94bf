#pragma once

#include "engine/exec/supervision/pass.h"
#include "engine/link/commands/gotostep.h"

namespace engine::exec {

// Adds what flowed since the last status to the charge or the discharge sums, and puts both into the status.
void sumWaveformCounters(Pass &pass);

// Sends the channel behind the last level with its next status, and from there to the step `to` of its
// procedure. False when it plays no waveform.
bool leaveWaveform(int channel, int code, int to = link::behindWaveform);

} // namespace engine::exec
