#pragma once

// The numbers by which system events 101 and 102 name a routine.
namespace engine::calibration::Place {

enum : int { ReadingsTick = 300, RunStep = 400, CheckChannels = 1520 };

} // namespace engine::calibration::Place
