#pragma once

#include "calibration/core/run/measurements.h"

// The measurements of voltages, for the table of all.
namespace calibration {

void calibrateVoltage(Run &run, const Measurement &measurement);
void verifyVoltage(Run &run, const Measurement &measurement, VerifyType type, Take<Verdicts> take);

} // namespace calibration
