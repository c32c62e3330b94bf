#pragma once

#include "formation/core/files/trayfiles.h"

namespace formation {

// Gives the tester the combined channels that the layout wants. Those of `kept` stay as they are, combined or
// single: their cells may be charging. A channel whose count and currents are right stays as it is,
// calibrated since or not. Cut off anywhere, the next call completes it.
Result<void> SetCombConfig(const QString &systemFolder, const formats::TSystemLayout &layout, int channels,
                           const std::vector<ChannelRange> &kept = {});

// Fails where that would fail before it changes anything.
Result<void> mayCombine(const QString &systemFolder, const formats::TSystemLayout &layout, int channels,
                        const std::vector<ChannelRange> &kept);

// Whether the tester has the location's channels combined as its `Combined` says.
Result<bool> isCombinedAsWanted(const QString &systemFolder, const formats::TTrayPos &place);

} // namespace formation
