#pragma once

namespace engine::link {

// Logs each board's loss and return once, and keeps its channels in the state NoController meanwhile.
void superviseBoardLinks();

// With its firmware, and its settings.
bool isThere(int board);

// A board that is silent or was reset drives no cell, or tells later that it does. Until then a stop would
// only keep its tests from going on.
bool isRunning(int channel);

// Whether an auxiliary or smart-battery board that the channel's test depends on is away or has yet to get
// its firmware, or its battery has yet to be read. The test would be stopped as soon as it goes on.
bool lacksOtherBoards(int channel);

// Stops the running channels that depend on this board.
void AuxOrSmbBoardFailed(int board);

} // namespace engine::link
