#pragma once

#include "engine/start/compiler/compiler.h"
#include "records/forward.h"

namespace engine::start {

// Boards count down the passes that are left. Where a loop around the present step has got another number of
// passes than in the procedure that the channel had, `status` is to have as many more or fewer left.
void enterChangedLoops(int channel, const CompiledProcedure &changed, records::chInfoType &status);

// Behind a call the next step may be a loop's, and lead to a step with the other direction.
void beginHalfCycleBehindLoop(const CompiledProcedure &procedure, records::chInfoType &status);

} // namespace engine::start
