#pragma once

#include "engine/start/compiler/step/context.h"

namespace engine::start {

// Each appends one record for every condition up to the first unused entry, whose record ends the list.
Refusable<void> CompileEnds(StepCompileContext &context, Side side);
Refusable<void> CompileReports(StepCompileContext &context, Side side);

// Both lists of a step that plays a pulse profile; the end voltage travels with the profile.
Refusable<void> compileEmlpEnd(StepCompileContext &context);

} // namespace engine::start
