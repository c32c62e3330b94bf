#pragma once

#include "engine/base/unit.h"

// The Pelmar screen: a tile for each channel, and the buttons that run the selected one.
namespace engine::customer {

Unit &pelmarScreenUnit();

// From now on the window appears within a second, and again whenever it was closed.
void StartPelmar();

} // namespace engine::customer
