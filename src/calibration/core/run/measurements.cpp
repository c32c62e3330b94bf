/*
 * Gathers the measurements of the current and voltage headers in one table of function pointers,
 * built at compile time and shared by all callers, who may keep a reference to it.
 */
#include "calibration/core/run/measurements.h"

#include "calibration/core/current/measurements.h"
#include "calibration/core/voltage/measurements.h"

namespace calibration {

const Measurements &measurements()
{
    static constexpr Measurements all{.calibrateCurrent = calibrateCurrent,
                                      .calibrateVoltage = calibrateVoltage,
                                      .calibrateExternal = calibrateExternal,
                                      .verifyCurrent = verifyCurrent,
                                      .verifyVoltage = verifyVoltage};
    return all;
}

} // namespace calibration
