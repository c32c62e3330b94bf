#pragma once

#include "engine/base/unit.h"

#include <set>

namespace engine::link {

Unit &unknownProceduresUnit();

// Channels with a test of an earlier run of the program, whose data file is out of reach. Only its procedure
// tells what comes next, so nothing is handed over until it is known.
std::set<int> &channelsWithoutProcedure();

} // namespace engine::link
