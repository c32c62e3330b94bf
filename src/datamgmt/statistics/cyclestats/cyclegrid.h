#pragma once

#include "datamgmt/cycles/files/filecycles.h"
#include "datamgmt/statistics/core/grid.h"
#include "datamgmt/statistics/cyclestats/cyclesettings.h"

namespace datamgmt {

// The files side by side, with a column for each chosen cycle that one of them has.
StatisticsGrid cycleGrid(const std::vector<const FileCyclesReader *> &files,
                         const CycleStatisticsSettings &settings);

} // namespace datamgmt
