#pragma once

#include "frontend/start/advanced/steptable.h"

// The step table's way from a procedure file, and back into the file from which the engine runs a jump.
namespace frontend::start {

struct ProcedureSource {
    QString path;
    std::optional<int> running = {}; // the channel whose test has begun with it, and has it in its data file
};

// Empty when it can't be read.
StepTable readStepTable(const ProcedureSource &source);

// Writes the procedure with the table's edited values. After a failure there is no jump file, not even an
// older one.
Result<void> writeJumpFile(const ProcedureSource &source, const StepTable &table);

} // namespace frontend::start
