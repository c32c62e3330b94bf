#pragma once

#include "datamgmt/reports/core/reportreading.h"
#include "datamgmt/reports/graph/curve.h"

namespace datamgmt {

// The cells that were tested at one temperature.
struct TemperatureGroup {
    QString Temperature; // °C
    int SampleSize = 0;
    // Of those that were measured.
    std::optional<double> AverageCurrent; // mA
    std::optional<double> AverageLoad;    // Ohms
    std::optional<double> MaxEnergy;      // mWh
    std::optional<double> MaxCapacity;    // mAh
};

enum class LoadMode { Current, Load, Power };

// What the report shows. The last file fills its texts.
struct THdrData {
    enum Group { Cold, Ambient, Hot, GroupCount };

    QString TestType, Manufacturer, CellType, BatchNum, TestNum, Engineer, ReceiptDate, StartDate;
    QString EndVolts, RatedCapacity; // V and mAh
    double EndVoltsFloat = 0;
    std::optional<datamgmt::LoadMode> LoadMode;
    double LoadValue = 0; // mA, Ohms or mW
    bool UseTo_mA = false;
    double ToPct = 0, AtmAh = 0;
    std::array<TemperatureGroup, GroupCount> groups;

    std::vector<GraphCurve> curves; // V over mAh
    double MaxX = 0, MaxY = 0;      // of all of them

    // `other` for another kind of load than that of the test.
    QString loadText(datamgmt::LoadMode mode, const QString &mask, const QString &other = {}) const;
};

printing::TColor colorOf(THdrData::Group group);

THdrData loadAcceptance(ReportReading &reading);

} // namespace datamgmt
