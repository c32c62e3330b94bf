#pragma once

#include "calibration/core/tester/tester.h"

namespace calibration {

// Makes "Auxiliary Verify Log.txt" with a line of zeros for each input, as found and as left, if it is
// missing. With uncertainties the titles of an existing one name them too.
Result<void> CreateAuxiliaryLog(const Tester &tester, bool withUncertainties);

} // namespace calibration
