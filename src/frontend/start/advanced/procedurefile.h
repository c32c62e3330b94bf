#pragma once

#include "frontend/start/advanced/steptable.h"

// The step table's way from a procedure file, and back into the file from which the engine runs a jump.
namespace frontend::start {

// Empty when the file can't be read.
StepTable readStepTable(const QString &path);

// Writes the procedure with the table's edited values. After a failure there is no jump file, not even an
// older one.
Result<void> writeJumpFile(const QString &path, const StepTable &table);

} // namespace frontend::start
