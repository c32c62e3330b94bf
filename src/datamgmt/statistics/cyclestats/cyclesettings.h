#pragma once

#include "datamgmt/cycles/catalogue/cyclecurves.h"
#include "datamgmt/statistics/core/settings.h"

namespace datamgmt {

// Of the window with values by cycle. Its columns are those of cycleCurves().
struct CycleStatisticsSettings : StatisticsSettings {
    CycleStatisticsSettings();

    QString XCapRangeStr = "1-5"; // the cycles that are shown
    int DCResStep = 1;
    int FadeRateInitCyc = 5;
    bool ShowPCycle = false; // cycles as the test procedure counts them
};

const KeyTable<CycleStatisticsSettings> &cycleStatisticsKeys();

} // namespace datamgmt
