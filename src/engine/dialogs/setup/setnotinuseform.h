#pragma once

#include "engine/base/unit.h"

// "Set channels NOT in use", behind the exports SetNotInUse and SetNotInUseVisible.
namespace engine::dialogs {

Unit &setNotInUseUnit();

} // namespace engine::dialogs
