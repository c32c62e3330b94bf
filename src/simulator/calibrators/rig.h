#pragma once

#include "simulator/calibrators/modularcalibrator.h"
#include "simulator/calibrators/relaycalibrator.h"

namespace simulator {

// All the equipment that calibrates the channels of some boards.
class CalibrationRig
{
public:
    // The relay auto-calibrator needs an Ethernet adapter, and is missing without one.
    static Result<std::unique_ptr<CalibrationRig>> start(std::vector<SimulatedBoard *> boards,
                                                         const QString &adapter, double shuntOhms = 0.01,
                                                         std::vector<SimulatedAuxBoard *> auxBoards = {});

    Wiring wiring;
    std::optional<SimulatedRelayCalibrator> relays;
    std::unique_ptr<SimulatedMeter> meter; // at the address that Calibrate.ini proposes
    std::unique_ptr<SimulatedModularCalibrator> modules;
    std::unique_ptr<SimulatedVoltageSource> source;

private:
    CalibrationRig(std::vector<SimulatedBoard *> boards, double shuntOhms,
                   std::vector<SimulatedAuxBoard *> auxBoards)
        : wiring(std::move(boards), shuntOhms, std::move(auxBoards))
    {}
};

} // namespace simulator
