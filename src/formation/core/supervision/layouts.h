#pragma once

#include "formation/core/files/trayfiles.h"
#include "platform/result.h"

namespace formation {

// Why the layout can't take the place of the present one: a tray in use would lose its place or its channels,
// or the tester has fewer channels.
Result<void> checkNewLayout(const SystemState &state, const formats::TSystemLayout &layout);

// The same by the formation files: without a sound layout the shell doesn't know which trays run.
Result<void> checkChannels(const std::vector<ActiveTray> &active, const formats::TSystemLayout &layout);

// The trays of a layout, each with the run that its place had in `before`.
SystemState withLayout(SystemState before, const formats::TSystemLayout &layout);

// Gives a tray the run that its formation file tells of. False when it already has one.
bool takeRun(SystemState &state, const ActiveTray &active);

} // namespace formation
