#pragma once

#include "engine/start/compiler/compiler.h"
#include "engine/start/procedures/calltree.h"
#include "records/forward.h"

// A channel's data file is the one source of what its board runs: written here, and downloaded from here.
namespace engine::start {

// Creates the channel's data file or appends a section to it, and sets HdrPtr. It fills in the channel's
// address in `startStatus`, which becomes the start record. After a failure the file is as it was. A failure
// that is `known` is no event again: such a test may be tried for a whole night, and too many events shut all
// down.
Result<void> MakeTestFile(int channel, const ProcedureFile &source, const CompiledProcedure &compiled,
                          records::chInfoType &startStatus, bool known = false);

} // namespace engine::start
