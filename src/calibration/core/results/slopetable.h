#pragma once

#include "calibration/core/tester/tester.h"

namespace calibration {

// A table of all channels' slopes and offsets in the folder "Calibration Reports". Its name has the minute,
// and whatever is saved within one goes into one file.
Result<void> SaveSlopeOffset(const Tester &tester);

QString reportTimeText(); // "7 Sep 2026 04 05 PM"

} // namespace calibration
