#pragma once

#include "datamgmt/reports/celltest/cutoffwalk.h"
#include "datamgmt/reports/core/reportreading.h"
#include "datamgmt/reports/graph/curve.h"
#include "platform/time/moment.h"

namespace datamgmt {

// What the data file of a cell tells, read in one pass.
struct CellRecord {
    struct AtVCO {
        std::optional<CutOffWalk::Point> point; // nothing without a discharge
        bool isReached = false;
    };
    std::vector<AtVCO> atVCO; // by cut-off voltage
    platform::DateTime DateStarted = 0;
    double OCV = 0, CCV = 0;
    double Tmax = 0, Imax = 0;              // hours, A
    std::optional<double> TempMin, TempMax; // °C
    CurvePoints voltage, current;           // over hours
    std::array<CurvePoints, 2> temperature; // of the ambience and of the cell
};

Result<CellRecord> readCellRecord(const QString &path, const GoOn &goOn, const std::vector<double> &VCOs);

} // namespace datamgmt
