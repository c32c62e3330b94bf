#pragma once

#include "engine/exec/expressions/evaluation.h"

namespace engine::exec {

// The "EXTERNAL" side of CalcExpression. Loads the channel's library if it has none yet, and reports a
// failure.
Calculation askUserLibrary(int channel);

} // namespace engine::exec
