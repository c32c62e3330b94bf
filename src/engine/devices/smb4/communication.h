#pragma once

#include "engine/base/unit.h"

namespace engine::devices::smb4 {

// The audit's look at smart batteries of any generation: stops the tests whose battery is no longer read.
Unit &communicationUnit();
void CheckSmbCommunication();
// Whether a test that stands has to wait for its battery: the module has yet to start, or to read it.
bool awaitBattery(int channel);

} // namespace engine::devices::smb4
