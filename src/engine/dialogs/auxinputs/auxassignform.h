#pragma once

#include "engine/base/unit.h"

// "Assign Auxiliary Inputs", behind the exports AssignAux and AssignAuxVisible.
namespace engine::dialogs {

Unit &auxAssignUnit();

} // namespace engine::dialogs
