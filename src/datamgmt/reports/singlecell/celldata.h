#pragma once

#include "datamgmt/reports/celltest/cutoffwalk.h"
#include "datamgmt/reports/core/reportreading.h"
#include "datamgmt/reports/graph/curve.h"
#include "platform/datetime.h"

namespace datamgmt {

// What the data file of a cell tells, read in one pass.
struct CellRecord {
    // The ambient temperature, and that of the cell: the first input in °C, and the next one if it is too.
    static constexpr size_t temperatures = 2;
    using Means = std::array<std::optional<double>, temperatures>; // °C; nothing without the input

    struct AtVCO {
        CutOffWalk::Point point;
        Means mean; // since the discharge began
    };
    std::vector<std::optional<AtVCO>> atVCO; // by cut-off voltage; nothing without a discharge
    platform::DateTime DateStarted = 0;
    double OCV = 0, CCV = 0;
    double Tmax = 0, Imax = 0;              // hours, A
    std::optional<double> TempMin, TempMax; // °C
    CurvePoints voltage, current;           // over hours
    std::array<CurvePoints, temperatures> temperature;
};

Result<CellRecord> readCellRecord(const QString &path, const GoOn &goOn, const std::vector<double> &VCOs);

} // namespace datamgmt
