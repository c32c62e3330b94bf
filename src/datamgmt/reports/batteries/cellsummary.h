#pragma once

#include "datamgmt/reports/core/reportreading.h"
#include "datamgmt/reports/graph/curve.h"
#include "platform/time/moment.h"

namespace datamgmt {

// How a battery was discharged.
struct TCellSummary {
    QString Model, Serial, Load, Operator;
    platform::DateTime StartDate = 0;
    int TestStation = 0;                // the channel
    double Capacity = 0;                // Ah
    double Energy = 0;                  // Wh
    double PlateauVoltage = 0, MPV = 0; // the most frequent one, and that of the record in the middle

    struct Demands {
        double MinCap, MinPlateauV; // Ah and V; no MinCap is 0
    };
    std::optional<Demands> demands; // nothing when none were entered

    CurvePoints voltage; // V over the time of the discharge
    double MaxTime = 0;  // s: at the last record
};

// The voltages of a label are rounded, and its time ends with the last record that it can show.
enum class SummaryUse { Label, Chart };
std::vector<TCellSummary> readBatteries(ReportReading &reading, SummaryUse use);

constexpr double lowestOnLabel = 10, highestOnLabel = 16; // V

} // namespace datamgmt
