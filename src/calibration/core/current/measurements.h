#pragma once

#include "calibration/core/run/measurements.h"

// The measurements of currents, for the table of all.
namespace calibration {

void calibrateCurrent(Run &run, const Measurement &measurement);
void verifyCurrent(Run &run, const Measurement &measurement, VerifyType type, Take<Verdicts> take);
// ECC and ELC
void calibrateExternal(Run &run, const Measurement &measurement);

} // namespace calibration
