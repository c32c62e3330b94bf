#pragma once

#include "engine/start/compiler/conditions/encoder.h"

namespace engine::start {

// Scales a time, a count or an electrical quantity into the board's units. Other kinds keep the value 0.
Refusable<void> encodeQuantity(const StepCompileContext &context, const Condition &condition, double value,
                               records::dlERParam &Er);

// The whole ticks of a time as ParseHmsTime gives it.
double ticksOf(const StepCompileContext &context, double time);

} // namespace engine::start
