#pragma once

#include "engine/base/unit.h"

// The choice of the adapter for raw Ethernet, behind the exports SetNetAdapter and SetNetAdapterVisible.
namespace engine::dialogs {

Unit &setNetUnit();

} // namespace engine::dialogs
