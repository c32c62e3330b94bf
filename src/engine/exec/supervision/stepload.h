#pragma once

#include "engine/exec/supervision/pass.h"

namespace engine::exec {

// The channel's status is the last record of the step at which an earlier run of the program looked last.
void noteTestTakenUp(int channel);

// Leaves the loaded step and loads the one that the status names. Does nothing while the channel's procedure
// in memory lacks that step.
void loadStep(Pass &pass);

} // namespace engine::exec
