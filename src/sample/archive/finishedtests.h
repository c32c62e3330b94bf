#pragma once

#include "platform/result.h"

namespace sample {

// Eight cells that were cycled and then swept by an impedance analyzer, and eight primary cells that were
// discharged, so that charts, statistics and reports have something to show at once. Simulated channels made
// their records, in no time.
Result<void> addFinishedTests();

} // namespace sample
