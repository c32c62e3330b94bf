#pragma once

#include "calibration/core/tester/tester.h"

namespace calibration {

// Whether the board type doesn't suit the channel's power limits, and the operator doesn't insist on it.
bool CheckBoardPowerSafety(const Tester &tester, int channel, int brdType);

} // namespace calibration
