#pragma once

#include "calibration/core/constants/constants.h"
#include "calibration/core/steps.h"

namespace calibration {

struct Session;

struct SavedConstants {
    std::vector<int> channels; // whose boards need the new ones
    int rejected = 0;
};
// Of the targets, those that have new constants, which are new no longer. Stops at the first file that can't
// be written.
Result<SavedConstants> storeNewConstants(Session &session, const std::vector<Target> &targets);
// Tells the boards too.
void SaveCalibration(Session &session, Sequence &steps, const std::vector<Target> &targets,
                     Take<Result<SavedConstants>> take);

} // namespace calibration
