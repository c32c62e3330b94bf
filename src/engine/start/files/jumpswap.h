#pragma once

#include "engine/start/procedures/calltree.h"

// From the request of a jump start until its download, the procedure that the dialog wrote for the jump
// stands under the name of the test's procedure, whose own file waits beside it.
namespace engine::start {

QString jumpProcedurePath();

// Returns the jump procedure. After a failure both files are where they were.
Result<ProcedureFile> swapInJumpProcedure(const QString &procedurePath);

// Does nothing unless an original is waiting.
Result<void> restoreOwnProcedure(const QString &procedurePath);

} // namespace engine::start
