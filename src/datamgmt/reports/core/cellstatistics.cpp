/*
 * Reduces the values of several cells to one set of figures, leaving out the cells without a
 * value.
 */
#include "datamgmt/reports/core/cellstatistics.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace datamgmt {

std::optional<CellStatistics> statisticsOf(const std::vector<std::optional<double>> &values)
{
    std::vector<double> measured;
    for (const std::optional<double> &value : values) {
        if (value)
            measured.push_back(*value);
    }
    if (measured.empty())
        return {};
    std::ranges::sort(measured);
    const size_t count = measured.size();
    const double mean = std::accumulate(measured.begin(), measured.end(), 0.0) / double(count);
    double squares = 0;
    for (double value : measured)
        squares += (value - mean) * (value - mean);
    // Of 4 sorted values the median is the mean of those at indexes 1 and 2; of 5, both indexes
    // are 2. Dividing by the count gives a single value a deviation of 0.
    return CellStatistics{.mean = mean,
                          .deviation = std::sqrt(squares / double(count)),
                          .median = (measured[(count - 1) / 2] + measured[count / 2]) / 2,
                          .min = measured.front(),
                          .max = measured.back()};
}

} // namespace datamgmt
