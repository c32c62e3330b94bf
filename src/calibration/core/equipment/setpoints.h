#pragma once

#include "calibration/core/settings/settings.h"
#include "calibration/core/tester/tester.h"

// Where in a range the operator wants to calibrate and to verify.
namespace calibration {

// In amperes; 0 for a range that there isn't.
double GetMaxCurrent(const Tester &tester, int channel, int range, bool charges);

enum class VerifyPoint { Low, Mid, High };
// 0 for one that is switched off.
Result<double> GetVerifyPointCurrent(const Tester &tester, const VerificationPoints &points, int channel,
                                     int range, bool charges, VerifyPoint point);

// As a fraction of full scale. Without two different points there is none.
Result<double> GetCalPointFraction(const CalibrationPoints &points, int range, bool isHigh);

// Indexed by VerifyPoint.
using TSkipped = std::array<bool, 3>;
TSkipped GetSkippedPoints(const VerificationPoints::Points &points);

} // namespace calibration
