#pragma once

#include "engine/base/unit.h"

// The service engineer's panel of direct board operations.
namespace engine::dialogs {

Unit &debugFormUnit();

void ShowDebugForm();

} // namespace engine::dialogs
