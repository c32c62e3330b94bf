#pragma once

#include <optional>
#include <vector>

namespace datamgmt {

struct CellStatistics {
    double mean, deviation; // of the population
    double median, min, max;
};

// Of what was measured; nothing when nothing was.
std::optional<CellStatistics> statisticsOf(const std::vector<std::optional<double>> &values);

} // namespace datamgmt
