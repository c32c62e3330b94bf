#pragma once

#include "engine/devices/fra/status.h"
#include "engine/instruments/scheduler/driver.h"

// What the status of either in-house analyzer means to the scheduler.
namespace engine::instruments {

bool isOutOfReach(const devices::fra::TFRAStatus &status);
bool isIdle(const devices::fra::TFRAStatus &status);
// Of a sweep that was started; nothing while it goes on. Unless it has failed, the driver resets the unit.
std::optional<SweepOutcome> outcomeOf(const devices::fra::TFRAStatus &status);

} // namespace engine::instruments
