#pragma once

#include "platform/result.h"

namespace engine::link {

// The second half of InitializeVars: brings every service of the engine into its starting state. A file that
// can't be read doesn't keep the others from being read; the failure names them all.
Result<void> StartEngineServices();

} // namespace engine::link
