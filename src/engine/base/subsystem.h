#pragma once

#include "engine/base/unit.h"

#include <vector>

namespace engine {

// What a room adds to the engine. Each has a function `subsystem()`; library/units.cpp puts them together.
struct Subsystem {
    // In the order of loading; they are unloaded in reverse. A unit may use those before it at both times.
    std::vector<Unit *> units;
    // Enters the room's functions into the neighbours table, once every unit is loaded.
    void (*enterCalls)() = [] {};
};

} // namespace engine
