#pragma once

#include "engine/base/unit.h"

// A computer that sleeps supervises no cell: it stays awake for as long as the engine is attached.
namespace engine::dialogs {

Unit &wakefulnessUnit();

} // namespace engine::dialogs
