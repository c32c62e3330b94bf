#pragma once

#include "engine/base/unit.h"

// The procedures that the front end holds open through the exports.
namespace engine::exec {

Unit &openProceduresUnit();

} // namespace engine::exec
