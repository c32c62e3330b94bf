#pragma once

#include "engine/base/unit.h"

namespace engine::devices::smb4 {

// The audit's look at smart batteries of any generation: stops the tests whose battery is no longer read.
Unit &communicationUnit();
void CheckSmbCommunication();

} // namespace engine::devices::smb4
