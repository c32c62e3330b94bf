#pragma once

#include "engine/start/compiler/step/context.h"

namespace engine::start {

// Runs all phases on a fresh context. A refusal carries the step's number.
Refusable<CompiledStep> compileStep(StepCompileContext context, records::u16 endPtr);

} // namespace engine::start
