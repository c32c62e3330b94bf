#pragma once

#include "engine/start/compiler/context.h"

// Each appends one record for every condition up to the first unused entry, whose record ends the list.
namespace engine::start {

Refusable<void> CompileEnds(StepCompileContext &context, Side side);
Refusable<void> CompileReports(StepCompileContext &context, Side side);

} // namespace engine::start
