#pragma once

#include "engine/instruments/scheduler/settings.h"

// Which test channel is wired to which channel of which multiplexer.
namespace engine::instruments {

inline constexpr int notAssigned = -1;

// The test channel, by unit and mux channel.
using Assignment = std::vector<std::vector<int>>;

Assignment emptyAssignment(const FraSettings &settings);
// From FRAAssign.cfg or the files of older installations; without any, the channels in their order.
Result<Assignment> loadAssignment(const FraSettings &settings, int channelCount);
Result<void> SaveFRAAssignment(const Assignment &assignment);

} // namespace engine::instruments
