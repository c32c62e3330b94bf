#pragma once

#include "engine/base/unit.h"

// "Controller Board Configuration", behind the exports BoardConfig and BoardConfigVisible.
namespace engine::dialogs {

Unit &boardConfigUnit();

} // namespace engine::dialogs
