#pragma once

#include "engine/start/files/archive.h"

// Ending a channel's test for good. ResetChan is an export.
namespace engine::start {

// All but the channel's wiring to its smart battery.
void ClearChannelPosition(int channel);

// Archives the files of a test that has stopped, and clears its position.
void putTestAway(int channel, const Archiving &archiving = {});

// ResetChan without its event: stops the test, puts it away and makes the channel available.
Result<void> resetChannel(int channel, const DataFileMover &move = {});

} // namespace engine::start
