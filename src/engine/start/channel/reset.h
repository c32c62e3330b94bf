#pragma once

// Ending a channel's test for good. ResetChan is an export.
namespace engine::start {

// All but the channel's wiring to its smart battery.
void ClearChannelPosition(int channel);

// Archives the files of a test that has stopped, and clears its position.
void putTestAway(int channel);

} // namespace engine::start
