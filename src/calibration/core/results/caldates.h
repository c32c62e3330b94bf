#pragma once

#include "calibration/core/results/verifydata.h"

namespace calibration {

// When the target was last verified after a calibration, as "7 Sep 2026". Of a tester that has no
// verification at all it is the day of the last calibration. "-" when there is none.
QString calDateText(const Tester &tester, const VerifyData &data, const Target &target);

} // namespace calibration
