#pragma once

// The beginning and the end of a waveform step.
namespace engine::start {

// Puts the waveform of the channel's present step in place of its procedure and starts it, unless one runs
// already. A waveform that can't be played suspends the channel, with its board untouched.
void DownloadWaveformFromFile(int channel);

// For a channel that waits on the last marker with the first block loaded. A board that was out of reach for
// a moment may have missed it.
void beginFirstLevel(int channel);

// Gives the board the procedure back and goes on behind the waveform step. When that fails the board is
// reset.
void DownloadWaveformStep(int channel);

// For a channel that waits on the last marker with its procedure on the board. It may have missed the way on,
// or the program have ended before it. A waveform of which nothing has been played begins.
void goOnBehindWaveform(int channel);

} // namespace engine::start
