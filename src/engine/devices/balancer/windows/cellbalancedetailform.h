#pragma once

#include "engine/base/unit.h"

// "Cell Balance Details": the balancer boards of one channel, side by side.
namespace engine::devices {

Unit &cellBalanceDetailUnit();

} // namespace engine::devices
