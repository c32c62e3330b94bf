#pragma once

#include "formation/core/files/trayfiles.h"

namespace formation {

// Gives the tester the combined channels that the layout wants. Those of `kept` that are combined stay so:
// their cells may be charging. A channel whose count and currents are right stays as it is, calibrated since
// or not. Cut off anywhere, the next call completes it.
Result<void> SetCombConfig(const QString &systemFolder, const formats::TSystemLayout &layout, int channels,
                           const std::vector<ChannelRange> &kept = {});

} // namespace formation
