#pragma once

#include "calibration/core/channels/ranges.h"
#include "calibration/core/link/commands.h"

namespace calibration {

// What the operator wants of a channel that is run by hand.
struct ManualSetting {
    int channel = 0;
    bool charges = true;
    ControlType control = ControlType::ConstantOutput;
    int range = fullRange;
    double value = 0; // A, V, W or ohms
    bool ignoresSafeties = false;
};

// The order for the board, or why there is none.
Result<Output> outputFor(const Tester &tester, const ManualSetting &setting);

// The current that the board's word 65535 stands for.
double MaintenanceFullScale(const Tester &tester, const ManualSetting &setting);
double voltageOf(const Tester &tester, int channel, quint16 word);

// With as many decimals as its size needs.
QString currentText(double amperes);

} // namespace calibration
