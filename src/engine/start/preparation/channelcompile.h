#pragma once

#include "engine/start/compiler/compiler.h"
#include "engine/start/procedures/calltree.h"

namespace engine::start {

// Checks the procedure's pulses, looks up how the files that it calls begin, and compiles it. Changes
// nothing.
Refusable<CompiledProcedure> compileForChannel(int channel, const ProcedureFile &procedure);

} // namespace engine::start
