#pragma once

#include "engine/base/unit.h"

// The exports through which the start dialog fires a thermal battery.
namespace engine::dialogs::firing {

Unit &firingUnit();

} // namespace engine::dialogs::firing
