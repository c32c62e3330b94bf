#pragma once

#include "engine/link/commands/boardwork.h"

namespace engine::start {

enum class BoardMemory { Kept, Lost };

// Gives a stopped channel what its data file holds: steps, conditions and the status to go on from, and then
// its calibration. After a failure the board's memory is in no known state: don't start the channel.
link::BoardWork ReloadChannelProcedure(int channel, BoardMemory memory = BoardMemory::Kept);

} // namespace engine::start
