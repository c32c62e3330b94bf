#pragma once

#include "calibration/core/results/target.h"

#include <functional>

// Which slopes and offsets look wrong. None of these changes a constant.
namespace calibration {

struct SlopeLimits {
    double minSlope = 1.01, maxSlope = 1.06, minOffset = -600, maxOffset = 100;
};
// Those in force that lie beyond the limits, into PresentSlopeOffset.txt.
Result<void> checkPresentSlopes(const Tester &tester, const SlopeLimits &limits);
Result<void> emptyPresentSlopes(const Tester &tester); // that file, before the limits are asked

// One of them in all channels that have it, for a histogram.
std::vector<double> presentConstants(const Tester &tester, bool charges, int range, bool isSlope);

// Those beyond one and a half interquartile ranges from the quartiles, by index.
std::vector<std::size_t> outliersIn(const std::vector<double> &values);

// The two below read the two newest tables of the folder "Calibration Reports".

// Writes the present, the old and the suspected outliers, and says what the operator reads. `quits` is asked
// about each channel that seems not to be calibrated; after a yes there is neither text nor file.
Result<QString> IdentifyOutliers(const Tester &tester, const std::function<bool(const QString &)> &quits);

// What has changed and lies off the average, into "Slope and Offset Comparison.txt".
Result<void> CompareSlopesOffsets(const Tester &tester);

} // namespace calibration
