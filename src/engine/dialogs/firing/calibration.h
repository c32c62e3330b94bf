#pragma once

#include "engine/dialogs/firing/rig.h"

namespace engine::dialogs::firing {

enum class Quantity { Voltage, Current };
using CalibrationDone = std::function<void(const Result<SupplyCalibration> &)>;

// Fires two measuring pulses and hands over the supply's constants as they would be then; a voltage
// calibration also finds the time offset. However it ends, the supply is left at 0 V and 0 A.
void calibrate(Rig &rig, const SupplyKind &supply, Quantity quantity, const CalibrationDone &done);

} // namespace engine::dialogs::firing
