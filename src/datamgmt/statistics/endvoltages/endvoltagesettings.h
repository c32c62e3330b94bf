#pragma once

#include "datamgmt/discharge/filedischarge.h"
#include "datamgmt/statistics/core/endvoltages.h"
#include "datamgmt/statistics/core/settings.h"

namespace datamgmt {

// Of a window with what a cell had delivered at each end voltage.
struct EndVoltageSettings : StatisticsSettings, EndVoltageOptions {
    EndVoltageSettings();

    // The columns' scales follow from the units, and values that no window can show become the first ones.
    void complete();
    double unitFactor() const; // of V, Ah and Wh
    DischargeOptions dischargeOptions(bool UseTimeStamp) const;
};

// What a column of that kind shows.
struct EndVoltageKind {
    enum Unit { Time, Unscaled, Charge };
    Unit unit;
    double TData::*value;
};
const EndVoltageKind &endVoltageKind(const TColumnSettings &column);

enum class EndVoltageWindow { Primary, Database }; // only the first can show one cycle
const KeyTable<EndVoltageSettings> &endVoltageKeys(EndVoltageWindow window);

} // namespace datamgmt
