#pragma once

#include "engine/base/unit.h"

// "Functions status", which the export ShowAlgDetails shows and hides.
namespace engine::dialogs {

Unit &showAlgUnit();

} // namespace engine::dialogs
