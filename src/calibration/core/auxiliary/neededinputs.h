#pragma once

#include "calibration/core/link/commands.h"

namespace calibration {

// Refuses inputs of the panel that a test records or is guarded by. It would end by their new calibration,
// and its records would be read by the old one.
Result<void> checkNotNeeded(const Tester &tester, AuxPanel place, const std::vector<int> &inputs);

// The numbers, as shown, of the channels that record an input, which counts from 1 over all boards.
Result<std::vector<qint64>> channelsRecording(const Tester &tester, int input);

} // namespace calibration
