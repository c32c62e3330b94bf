/*
 * Gives access to the unit of the smart-battery setup window.
 */
#pragma once

#include "engine/base/unit.h"

namespace engine::dialogs {

Unit &setupSmbUnit();

} // namespace engine::dialogs
