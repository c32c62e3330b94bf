#pragma once

#include "calibration/core/constants/constants.h"
#include "calibration/core/steps.h"

namespace calibration {

struct Session;

// Whether the targets' new constants are to be stored. Enter says Yes, unless something speaks against them:
// `doubt`, or that those of an external controller, which nothing verifies, lie beyond the limits.
platform::Message savingQuestion(const Session &session, const std::vector<Target> &targets,
                                 const QString &doubt = {});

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
