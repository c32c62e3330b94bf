#pragma once

#include "datamgmt/statistics/core/grid.h"

namespace datamgmt {

// The statistics that the user chose, each over the same cell of all files. Files without a value there don't
// count.
std::vector<FileRows> summaryOf(const std::vector<FileRows> &files, const StatisticsSettings &settings);

} // namespace datamgmt
