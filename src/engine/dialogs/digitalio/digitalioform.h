#pragma once

#include "engine/base/unit.h"

// "Software handled Digital I/O", behind the exports SW_DIG_IO_Config and SW_DIG_IO_Visible.
namespace engine::dialogs {

Unit &digitalIoUnit();

} // namespace engine::dialogs
