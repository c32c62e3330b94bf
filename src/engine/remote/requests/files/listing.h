#pragma once

#include "engine/base/unit.h"

namespace engine::remote {

// The server holds one listing, whichever client began it.
Unit &listingUnit();

} // namespace engine::remote
