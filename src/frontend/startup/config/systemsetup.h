#pragma once

#include "platform/result.h"

namespace frontend {

inline constexpr char noSystemFound[] =
    "No system found. Please use the Setup and Calibration program to setup a system";

// Finds the installation, makes its folders and loads its whole configuration into a fresh state().
// A failure is the sentence with which the program ends.
Result<void> InitSystemSetup();

// Frees the channels that a combination which no longer exists has left blocked, and tells the operator.
void RepairCombinedChannels();

} // namespace frontend
