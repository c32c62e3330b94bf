#pragma once

#include <QtGlobal>

// Keeping a board supplied with the levels of a waveform. `step` counts from 0, as the board reports it.
// Both return whether a block was loaded.
namespace engine::exec {

// Loads the next block once the board plays the newest one.
bool RefillWaveformBuffer(int channel, quint8 step, quint8 RF1);

// Moves a channel that waits at the end of a half into the other one, loading that first if need be.
bool HandleWaveformMarker(int channel, quint8 step, quint8 RF1);

// For a waveform that has outlived the program that started it. A resume finds the place in the file again.
void stopOrphan(int channel);

} // namespace engine::exec
