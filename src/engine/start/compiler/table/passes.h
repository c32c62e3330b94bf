#pragma once

#include "engine/start/compiler/compiler.h"

// What can only be done or checked once all steps are compiled.
namespace engine::start {

// Tells each Loop step where the loops around it begin and end.
Refusable<void> LinkLoopSteps(CompiledProcedure &procedure);

// Shortens a pulse level that is followed by one in another range by the time that the change takes.
void AdjustPulseVoltageLimits(CompiledProcedure &procedure);

// Sets the relays for what is called while the board still waits for it.
void SetCallStepModes(CompiledProcedure &procedure, const CompileTarget &target, const CallTable &calls);

// A step of one tick is over before the relays of another range have settled.
Refusable<void> CheckOneTickRangeChange(const CompiledProcedure &procedure);

} // namespace engine::start
