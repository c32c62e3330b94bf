#pragma once

#include "datamgmt/reports/core/reportreading.h"
#include "datamgmt/reports/graph/curve.h"
#include "platform/time/moment.h"

namespace datamgmt {

// What a cell had delivered when it came down to an end voltage, or else at the end of its last discharge.
struct TEndVoltageResult {
    double EndCapacity = 0;        // Ah
    double DischargeTime = 0;      // minutes
    std::optional<int> CycleCount; // nothing when it never came down to the end voltage
};

struct DischargedCell {
    struct Measured {
        double OCV = 0;
        std::optional<double> CCV;
        std::array<std::optional<TEndVoltageResult>, 2> CellData; // nothing without a discharge
        GraphCurve curve;                                         // V over time, in the report's unit
    };

    QString path;
    int Chan = 0;
    std::optional<Measured> measured; // nothing when the file can't be read
};

enum class TimeUnit { Cycles, Minutes, Hours, Days };

struct CellDischarges {
    QString FileName, SystemID, ProcedureName, ProcedureComment, TestInfo;
    QString CellType, Chemistry, Manufacturer, ExpiryDate, ExpiryDateTime, SampleID;
    platform::DateTime StartDateTime = 0, EndDateTime = 0;
    std::array<std::optional<double>, 2> EndV;
    TimeUnit ChartType = TimeUnit::Minutes;
    double Vmax = 0, Tmax = 0; // V and minutes
    std::vector<DischargedCell> cells;

    double timeFactor() const; // from minutes to the unit of the report
    // What stands in the column of times: the time in the report's unit, or the cycles. Nothing when it
    // wasn't measured.
    std::optional<double> durationOf(const DischargedCell &cell, size_t endVoltage) const;
    std::optional<double> capacityOf(const DischargedCell &cell, size_t endVoltage) const; // mAh
};

CellDischarges readCellDischarges(ReportReading &reading);

} // namespace datamgmt
