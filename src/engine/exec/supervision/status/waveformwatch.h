#pragma once

#include "engine/exec/supervision/pass.h"

namespace engine::exec {

// Adds what flowed since the last status to the charge or the discharge sums, and puts both into the status.
void sumWaveformCounters(Pass &pass);

} // namespace engine::exec
