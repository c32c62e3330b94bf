#pragma once

#include "engine/start/compiler/compiler.h"
#include "records/forward.h"

namespace engine::start {

// Boards count down the passes that are left. Where a loop around the present step has got another number of
// passes than in the procedure that the channel had, `status` is to have as many more or fewer left.
void enterChangedLoops(int channel, const CompiledProcedure &changed, records::chInfoType &status);

// A test may go on with the other direction: an archived one, or behind a call, also where a loop leads
// there.
void beginHalfCycleBehindLoop(const CompiledProcedure &procedure, records::chInfoType &status);

} // namespace engine::start
