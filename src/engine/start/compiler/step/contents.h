#pragma once

#include "engine/start/compiler/step/context.h"

namespace engine::start {

// The last phase: the limits of the step record and the step's conditions, as its kind has them.
Refusable<void> compileContents(StepCompileContext &context);

} // namespace engine::start
