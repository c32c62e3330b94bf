#include "calibration/core/run/measurements.h"

#include "calibration/core/voltage/measurements.h"

namespace calibration {
namespace {

void refuse(Run &run, const char *what)
{
    run.fail(QString("This program can't %1 yet.").arg(what));
}

} // namespace

const Measurements &measurements()
{
    static constexpr Measurements all{
        .calibrateCurrent = [](Run &run, const Measurement &) { refuse(run, "calibrate currents"); },
        .calibrateVoltage = calibrateVoltage,
        .calibrateExternal = [](Run &run, const Measurement &) { refuse(run, "calibrate ECC or ELC"); },
        .verifyCurrent = [](Run &run, const Measurement &, VerifyType,
                            Take<Verdicts>) { refuse(run, "verify currents"); },
        .verifyVoltage = verifyVoltage,
    };
    return all;
}

} // namespace calibration
