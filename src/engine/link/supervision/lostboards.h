#pragma once

namespace engine::link {

// Logs each board's loss and return once, and keeps its channels in the state NoController meanwhile.
void superviseBoardLinks();

// Stops the active channels that depend on this board.
void AuxOrSmbBoardFailed(int board);

} // namespace engine::link
