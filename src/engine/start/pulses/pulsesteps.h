#pragma once

#include "engine/start/compiler/target.h"
#include "engine/start/pulses/stepimage.h"

// Where pulse steps may stand among their neighbours.
namespace engine::start {

// A train is a Do step, up to 16 levels and its Loop step.
Refusable<void> CheckMultiLevelPulses(const CompileTarget &target, const StepImage &steps);

// Pulsing takes over from a regular step of its own kind, and from no other.
Refusable<void> CheckPulseSteps(const CompileTarget &target, const StepImage &steps);

} // namespace engine::start
