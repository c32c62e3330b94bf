#pragma once

#include "calibration/core/equipment/jsondevice.h"

namespace calibration {

class ModularCalibrator : public JsonDevice
{
public:
    enum Function { Position1 = 1, Position2 = 2, Module1 = 3, Module2 = 4, Path = 6, Supply = 7 };
    struct Command {
        int function;
        int relay;
        std::chrono::milliseconds rest{0}; // before the next one
    };

    ModularCalibrator() : JsonDevice("Modular AutoCalibrator", 57590) {}

    // One after the other, until one isn't obeyed.
    void SetModAutoCal(Sequence &steps, const std::vector<Command> &commands, Done done);
    void connectShunt(Sequence &steps, int location, int position, bool hasSupply, Done done);
};

class VoltageSource : public JsonDevice
{
public:
    VoltageSource() : JsonDevice("Auto V Source", 8889) {}

    void SetVolt(Sequence &steps, double volts, Done done);

    std::function<void()> batteryIsLow;
    std::function<void(bool isOn)> switched; // before it goes on, and once it is off
};

} // namespace calibration
