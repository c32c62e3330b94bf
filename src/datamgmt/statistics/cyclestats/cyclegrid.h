#pragma once

#include "datamgmt/cycles/files/filecycles.h"
#include "datamgmt/statistics/core/grid.h"
#include "datamgmt/statistics/cyclestats/cyclesettings.h"

namespace datamgmt {

struct CellCycles {
    QString name; // of the data file, without its folder
    const FileCycles *cycles;
};

// The files side by side, with a column for each chosen cycle that one of them has.
StatisticsGrid cycleGrid(const std::vector<CellCycles> &files, const CycleStatisticsSettings &settings);

} // namespace datamgmt
