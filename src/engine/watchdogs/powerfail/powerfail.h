#pragma once

#include "engine/base/unit.h"

// Carries the tester through a failure of its supply: a delay, then the tests are suspended, and resumed if
// the power is back within the restart time.
namespace engine::watchdogs {

enum class PowerState { Idle = 0, Delaying = 10, Suspended = 20, ShutDown = 30 };

Unit &powerFailUnit();
PowerState PFState();
// All tests stand, and what is to go on by itself waits for the power.
bool awaitsPower();
// The channel stands because of a failure, and its test is to go on behind it.
bool isResumeDueAfterPowerFailure(int channel);

// The channel's status has reported the failure.
void CheckPowerFailFlag(int channel);

// Without waiting for the end of the delay. False without a power failure.
bool suspendAllForPowerFailure();
// For a test that has lost what it needs. False without a power failure.
bool suspendForPowerFailure(int channel);

// What the two timers do: one every second during a failure, the other every 200 ms after it.
void powerFailTick();
void powerResumeTick();

} // namespace engine::watchdogs
