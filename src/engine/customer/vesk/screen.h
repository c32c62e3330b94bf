#pragma once

#include "engine/base/unit.h"
#include "engine/customer/vesk/station.h"

// The station in the engine: its timer, which also shows its window, and its ear on the data points.
namespace engine::customer::vesk {

Unit &screenUnit();

Station &station();

void startScreen();
void screenTick();
void ProcessChanStat(int Chan, bool IsDP);

} // namespace engine::customer::vesk
