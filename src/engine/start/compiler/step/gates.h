#pragma once

#include "engine/start/compiler/step/context.h"

// Which steps a channel, its board and its system can run.
namespace engine::start {

// By the step as it was written: on this channel, and as the first of a procedure.
Refusable<void> checkPlace(const StepCompileContext &context);

// By the kind that it is compiled as.
Refusable<void> checkKind(const StepCompileContext &context);

} // namespace engine::start
