#pragma once

#include "engine/start/request/refusal.h"

namespace engine::start {

// Compiles the procedure of a prepared channel, writes it into the data file and loads the board from there.
// The operator is told why that failed.
bool DownloadChannelProcedure(int channel);

// Its events go to the log and to the list of recent events.
void logRefusal(int channel, const Refusal &refusal);

} // namespace engine::start
