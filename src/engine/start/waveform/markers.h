#pragma once

#include <QtGlobal>

// The marker steps, which catch a channel at the end of a half, and the way past them.
namespace engine::start {

// False when the board doesn't hold them after three tries.
bool PrepareWaveformMarkers(int channel);

// Lets the running half lead straight into the one that `block` was just loaded into, unless the board, at
// `boardStep` (from 0), is too near its end for that.
void SendWaveformRefill(int channel, int boardStep, quint32 block);

} // namespace engine::start
