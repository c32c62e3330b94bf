#pragma once

#include "calibration/tests/core/bench.h"

namespace test {

// With the same readings at all points, on a full scale of 10.
inline calibration::VerifyParam verified(const calibration::VerifyParam::Point &point)
{
    calibration::VerifyParam record = calibration::newVerification({}, 10);
    record.Date = "7 September 2026";
    record.points.fill(point);
    return record;
}

} // namespace test
