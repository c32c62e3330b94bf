#pragma once

#include <vector>

namespace calibration {

struct Histogram {
    double first = 0; // the middle of the first bar
    double width = 0; // of each
    std::vector<int> counts;
};
Histogram histogramOf(const std::vector<double> &values);

} // namespace calibration
