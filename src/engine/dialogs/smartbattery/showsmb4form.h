/*
 * Gives access to the unit of the SMB4 readings window.
 */
#pragma once

#include "engine/base/unit.h"

namespace engine::dialogs {

Unit &showSmb4Unit();

} // namespace engine::dialogs
