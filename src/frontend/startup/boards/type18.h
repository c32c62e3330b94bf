#pragma once

#include "platform/result.h"

// Chamber mode 18: each chamber's set point is an analog output of a controller board, eight to a board.
// Chambers count from 1. In any other mode none of this does anything.
namespace frontend {

inline constexpr int chambersPerBoard = 8;
inline constexpr int allChambers = -1;

Result<void> LoadType18ChamberConfig();
Result<void> SaveType18ChamberConfig(int chamber);

// Turns a new set point into an output, and the output back into the actual temperature.
void SetEvChmbrVB(int chamber);
// Sends all outputs: every 5 s, or at once.
void HandleType18(bool force);
// Sets the chamber's output to 0, stores and sends it.
Result<void> SwitchOffType18(int chamber);
// Switches the output off if the channel is the last one in its chamber.
void StopEVChamber(int channel);

} // namespace frontend
