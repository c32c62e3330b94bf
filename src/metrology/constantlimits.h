#pragma once

#include "platform/files/inifile.h"

namespace metrology {

// Of System.ini, for the constants of voltages and currents. Beyond them a reading was probably mistyped.
struct ConstantLimits {
    double SlopeMin = 0.95, SlopeMax = 1.3;
    int OffMin = -900, OffMax = 100;

    // Compared as a channel's record holds them.
    bool allowsSlope(double slope) const
    {
        return float(slope) >= float(SlopeMin) && float(slope) <= float(SlopeMax);
    }
    bool allowsOffset(double offset) const { return offset >= OffMin && offset <= OffMax; }
};

ConstantLimits constantLimitsIn(const platform::IniFile &systemIni);

// For a question that would store them all the same, with their names and values.
QString beyondLimitsText(const QStringList &constants);

} // namespace metrology
