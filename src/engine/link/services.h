#pragma once

#include "engine/base/neighbours.h"

namespace engine::link {

// The second half of InitializeVars: brings every service of the engine into its starting state. A file that
// can't be read doesn't keep the others from being read; the failure names them all.
Result<void> StartEngineServices();

// Enters what the engine's foundation calls of the board link.
void introduceTo(base::Neighbours &neighbours);

} // namespace engine::link
