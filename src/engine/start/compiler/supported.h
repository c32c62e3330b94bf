#pragma once

#include "engine/start/compiler/compiler.h"

// The one gate for what the compiler can't encode. Whatever passes it is compiled in full: nothing is left
// out, and nothing waits for the PC to watch it.
namespace engine::start {

Refusable<void> checkSupported(const CompileTarget &target);
Refusable<void> checkSupported(const records::StepParam &step);

} // namespace engine::start
