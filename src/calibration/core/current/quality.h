#pragma once

#include "calibration/core/run/run.h"

// What a channel adds to a signal of its own. Each test appends its results to a text in the system folder.
namespace calibration {

enum class QualityTest { CurrentNoise, Leakage, VoltageNoise };

// In all directions, and for currents in all ranges, that are ticked in the tab "Calibrate". The position is
// that of the calibration box, from 1. Or why it can't begin.
Result<void> startQualityTest(Session &session, QualityTest test, int channel, int position,
                              std::function<void()> ended = {});

} // namespace calibration
