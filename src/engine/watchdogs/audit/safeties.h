#pragma once

#include "engine/base/unit.h"

// The limits that the PC watches, since the boards don't.
namespace engine::watchdogs {

Unit &safetiesUnit();

// Stops a running channel, or with -1 each one, that is beyond a limit. Whether it stopped any.
bool ProcessSafeties(int channel);

} // namespace engine::watchdogs
