#pragma once

#include "engine/api/enginelibrary.h"

namespace engine {

// The exports of the engine that is linked into this very program.
Api linkedApi();

} // namespace engine
