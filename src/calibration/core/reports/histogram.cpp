#include "calibration/core/reports/histogram.h"

#include <algorithm>
#include <cmath>

namespace calibration {

Histogram histogramOf(const std::vector<double> &values)
{
    if (values.empty())
        return {};
    const auto [least, greatest] = std::ranges::minmax(values);
    // The square root of their number makes bars that are neither flat nor all of height 1.
    const auto bars = std::size_t(std::ceil(std::sqrt(double(values.size()))));
    const double span = greatest - least;
    if (span == 0)
        return {least, 1, {int(values.size())}};
    Histogram histogram{least + span / double(bars) / 2, span / double(bars), std::vector<int>(bars)};
    for (const double value : values)
        ++histogram.counts[std::min(bars - 1, std::size_t((value - least) / histogram.width))];
    return histogram;
}

} // namespace calibration
