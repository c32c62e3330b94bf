#pragma once

#include "engine/base/unit.h"

// The start screen of type 9, which starts nothing. ShowInit9 and Init9Visible are exports.
namespace engine::dialogs {

Unit &init9Unit();

} // namespace engine::dialogs
