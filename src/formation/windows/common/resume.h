#pragma once

#include "formation/windows/common/shell.h"

namespace formation {

// Asks first what becomes of cells that were suspended for their safety, or by themselves. Resumes none if
// somebody suspends any of them meanwhile. `suspendsBefore`: the system's suspends() as the operator was
// first asked.
void ResumeFormation(Shell &shell, const Target &target, std::optional<int> suspendsBefore = {});

} // namespace formation
