#pragma once

#include "formation/windows/common/shell.h"

namespace formation {

// Asks first what becomes of cells that were suspended for their safety.
void ResumeFormation(Shell &shell, const Target &target);

} // namespace formation
