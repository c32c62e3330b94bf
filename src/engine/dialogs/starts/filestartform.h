#pragma once

#include "engine/base/unit.h"

// The window that starts the tests of a start file. ShowFileStartForm is an export.
namespace engine::dialogs {

Unit &fileStartUnit();

} // namespace engine::dialogs
