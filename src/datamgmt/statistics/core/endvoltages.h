#pragma once

#include <QtGlobal>

namespace datamgmt {

// Which end voltages a window shows, and how. Its settings derive from this too.
struct EndVoltageOptions {
    float HiEndV = 1.8F, EndVStep = 0.1F; // V: from the highest down to 0
    enum { Seconds, Minutes, Hours, Days, DaysAndClock };
    quint8 TimeBase = Minutes;
    quint16 ShowCycle = 0; // 0: all data
    bool ShowPCycle = false;
    bool ShowOCV_CCV = true;
};

// Whether a step down from `HiEndV` gives a list that can be shown.
inline constexpr int mostEndVoltages = 1000;
inline bool givesEndVoltages(double HiEndV, double EndVStep)
{
    return EndVStep > 0 && HiEndV / EndVStep < mostEndVoltages;
}

} // namespace datamgmt
