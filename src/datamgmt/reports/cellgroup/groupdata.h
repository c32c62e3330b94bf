#pragma once

#include "datamgmt/reports/celltest/cutoffwalk.h"
#include "datamgmt/reports/core/reportreading.h"
#include "datamgmt/reports/graph/curve.h"

namespace datamgmt {

// What the data file of a cell tells, read in one pass.
struct MeasuredCell {
    struct AtVCO {
        double Tco = 0; // minutes
        double Vmax = 0, Vbar = 0;
        double E = 0, Q = 0;
    };
    std::vector<std::optional<AtVCO>> atVCO; // by cut-off voltage; nothing without a discharge
    double OCV = 0, CCV = 0;
    double Tmax = 0, Qmax = 0, Emax = 0; // hours, Ah, Wh
    double Mass = 0;                     // g
    // V over hours, Ah and Wh, and the chamber's °C over hours
    CurvePoints overTime, overCapacity, overEnergy, temperature;
    std::optional<double> meanTemperature; // nothing without a chamber
};

struct GroupOptions {
    std::vector<double> VCOs;
    std::optional<int> decimals; // to which voltages are rounded before they are compared
};

// By file, and nothing for one that can't be read.
std::vector<std::optional<MeasuredCell>> readGroup(ReportReading &reading, const GroupOptions &options);

double roundedVoltage(double voltage, std::optional<int> decimals);

} // namespace datamgmt
