#pragma once

namespace engine::link {

// Logs each board's loss and return once, and keeps its channels in the state NoController meanwhile.
void superviseBoardLinks();

// With its firmware, and its settings.
bool isThere(int board);

// A board that is silent or was reset drives no cell, or tells later that it does. Until then a stop would
// only keep its tests from going on.
bool isRunning(int channel);

} // namespace engine::link
