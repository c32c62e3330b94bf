#pragma once

#include "calibration/core/run/run.h"

// The measurements that a run is made of. Each adds its steps to `run.steps`. What runs after them finds the
// outcome in the session's `newConstants`, or is handed it.
namespace calibration {

enum class Wiring {
    OneChannel, // at a time, on the source or shunt of its position
    Group,      // all channels of the position at once, side by side on one source
    OneSource,  // set by hand once for each point, for one channel after the other
};

// One attempt. A target whose point fails gets no new constants, and can be repeated; whatever stops the work
// as a whole ends the run by `run.fail`.
struct Measurement {
    std::vector<Target> targets; // a single one, except for voltages
    int position = 1;            // of the calibration box
    int attempt = 0;
    Wiring wiring = Wiring::OneChannel;
};

struct Verdict {
    bool passed = false;
    bool skipsCalibration = false; // as found it is good enough, and was copied to as left
};
using Verdicts = std::vector<Verdict>; // in the order of the targets

struct Measurements {
    using Calibrate = void (*)(Run &, const Measurement &);
    using Verify = void (*)(Run &, const Measurement &, VerifyType, Take<Verdicts>);

    Calibrate calibrateCurrent, calibrateVoltage, calibrateExternal;
    Verify verifyCurrent, verifyVoltage;
};

const Measurements &measurements();

} // namespace calibration
