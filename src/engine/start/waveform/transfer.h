#pragma once

#include "engine/start/waveform/block.h"

// Bringing the blocks of a channel's waveform to its board.
namespace engine::start {

// The block for the waveform `name` in procedure step `step`, counted from 0.
WaveformBlock compileChannelBlock(int channel, const QString &name, int step, BlockRequest request = {});

// Makes it the channel's newest block, unless the board doesn't answer. False when the board still doesn't
// hold it after three tries.
bool sendBlock(int channel, const WaveformBlock &block);

// Loads the block that follows the newest one. It stays due while the board doesn't answer. Returns whether
// the waveform has no levels beyond it.
bool DownloadWaveformToChannel(int channel);

// Logs why a level is not played.
void reportRefusedLevel(int channel, const Refusal &refusal);
// The same for a channel that must not go on without it.
void suspendWaveform(int channel, const Refusal &refusal);

} // namespace engine::start
