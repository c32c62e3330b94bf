#pragma once

namespace engine::link {

// Logs each board's loss and return once, and keeps its channels in the state NoController meanwhile.
void superviseBoardLinks();

// Whether the board answers, and has its firmware and its settings.
bool isThere(int board);

// Whether the channel runs on a board that is there. One that is silent or was reset drives no cell, or tells
// later that it does. Until then a stop would only keep its tests from going on.
bool isRunning(int channel);

} // namespace engine::link
