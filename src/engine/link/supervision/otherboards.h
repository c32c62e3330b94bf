#pragma once

#include "engine/base/unit.h"

#include <vector>

// The auxiliary and smart-battery boards that the tests of channels depend on.
namespace engine::link {

Unit &otherBoardsUnit();

// Whether such a board is away or has yet to get its firmware, or the channel's battery has yet to be read.
// The test would be stopped as soon as it goes on.
bool awaitOtherBoards(int channel);

// Stops the running channels that depend on this board. In a power failure they are suspended.
void AuxOrSmbBoardFailed(int board);

// Behind an outage of the network the channels of a board that is back wait a moment for the other boards.
void noteReturn(int board);

// The channels that stand since such a board was lost in the last moments, and for nothing else: it may have
// been the first to die in a power failure.
std::vector<int> justStoppedForOtherBoards();

} // namespace engine::link
