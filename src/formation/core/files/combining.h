#pragma once

#include "formats/formation/systemlayout.h"

namespace formation {

// Gives the tester the combined channels that the layout wants. A channel whose count and currents are right
// stays as it is, calibrated since or not. Cut off anywhere, the next call completes it.
Result<void> SetCombConfig(const QString &systemFolder, const formats::TSystemLayout &layout, int channels);

} // namespace formation
