#pragma once

#include "engine/exec/supervision/pass.h"

// A waveform step whose first limit is "CAN" stays within what the battery's CAN signals allow:
// "IChg:ICHARGE|VDis:VMIN|IThr:0.5".
namespace engine::exec {

void LoadCanWaveformLimits(int channel);
void ClearCanWaveformLimits(int channel);
// Keep the limits for the next run of the program, and take up those of the last one, which has sent them to
// the board.
void keepWaveformLimits(int channel);
void takeUpWaveformLimits(int channel);
// Whether a limit of a current or power allows none from now on, or some again. The change is passed on then,
// whatever the signal's threshold.
bool opensOrCloses(float kept, float told);
// Takes up what the signals allow by now.
void RefreshCanWaveformLimits(int channel);

// Sends the board the limits that have moved, be they from CAN or from a remote client.
void followWaveformLimits(Pass &pass);

} // namespace engine::exec
