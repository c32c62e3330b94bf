#pragma once

#include "calibration/core/equipment/modularcalibrator.h"
#include "calibration/core/equipment/relaycalibrator.h"
#include "calibration/core/link/switchedon.h"

namespace calibration {

// What switches shunts and voltages to the channels, whichever the operator has chosen. Everything here adds
// steps to the caller's sequence. A failure names the device; nothing more is sent to it then.
class CalibrationEquipment
{
public:
    CalibrationEquipment(const EquipmentSettings &settings, BoardLink &link, SwitchedOn &switchedOn);

    bool isAutoCalibrator() const;

    // Before a run. Without automatic equipment there is nothing to do.
    void prepare(Sequence &steps, Done done);
    // The shunt that can carry the current, to a position of the calibration box, from 1. When there is none,
    // nothing is connected. Set the output only after this.
    void SelectShunt(Sequence &steps, bool charges, int position, double amperes,
                     Take<Result<RunShunt>> take);
    // The supply helps a channel to discharge; only the relays can leave it out here.
    void SelectVoltageSource(Sequence &steps, int position, double volts, Done done, bool hasSupply = true);
    // However a run ends. Clear its sequence first.
    void rest(Sequence &steps, Done done);
    // After a channel was run by hand.
    void release(Sequence &steps, Done done);
    // Whatever gives a voltage and was left on by a program that was killed, also if the operator has chosen
    // another equipment since. Says how many they are; `take` is told of each.
    int switchOffLeft(Sequence &steps,
                      const std::function<void(const QString &name, const Result<void> &isOff)> &take);

    // Also for their own windows.
    RelayCalibrator relays;
    ModularCalibrator modules;
    VoltageSource source;

private:
    void openThen(Sequence &steps, JsonDevice &device, const QString &address, Done done,
                  std::function<void()> next);

    const EquipmentSettings &m_settings;
    SwitchedOn &m_switchedOn;
    bool m_usesSource = false; // since the last rest
};

} // namespace calibration
