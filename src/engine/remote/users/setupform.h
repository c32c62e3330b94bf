#pragma once

#include "engine/base/unit.h"

// The window of the remote users and their channels. TvkNetSetup and TvkNetSetupVisible are exports.
namespace engine::remote {

Unit &setupFormUnit();

} // namespace engine::remote
