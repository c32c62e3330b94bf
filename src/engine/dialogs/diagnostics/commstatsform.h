#pragma once

#include "engine/base/unit.h"

// "Communication Statistics", which the export ShowCommStats shows and hides.
namespace engine::dialogs {

Unit &commStatsWindowUnit();

} // namespace engine::dialogs
