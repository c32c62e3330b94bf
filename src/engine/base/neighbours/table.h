#pragma once

#include "engine/base/unit.h"

// Every call from a lower room of the engine to a higher one, with a header for each room that serves them.
// That room enters its functions in its subsystem.cpp; a default gives the true answer of a tester that lacks
// the room or the device.
namespace engine::neighbours {

Unit &tableUnit();

} // namespace engine::neighbours
