#pragma once

#include "engine/base/unit.h"

// "Setup DLL links", behind the exports SetupDLL and SetupDLLVisible.
namespace engine::dialogs {

Unit &setupDllUnit();

} // namespace engine::dialogs
