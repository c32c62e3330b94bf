#pragma once

#include "datamgmt/statistics/core/grid.h"
#include "datamgmt/statistics/endvoltages/endvoltagesettings.h"

namespace datamgmt {

QString MinutesToDHMS(double minutes); // "1d 01:05:30"

struct DischargedFile {
    QString path;
    const FileDischarge *discharge; // null for one without data points
};

// The files below each other, with a column for each end voltage that one of them has reached.
StatisticsGrid endVoltageGrid(const std::vector<DischargedFile> &files, const EndVoltageSettings &settings);

} // namespace datamgmt
