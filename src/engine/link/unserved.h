#pragma once

#include "engine/base/unit.h"
#include "platform/result.h"

// The one gate for the equipment that the engine can't serve.
namespace engine::link {

Unit &unservedUnit();

// Fails on a tester with equipment that would be neither read nor watched.
Result<void> checkTesterIsServed();

// Fails on a channel that relies on the PC to stop it at a limit. Its board watches only the safe voltages.
Result<void> checkLimitsAreWatched(int channel);

// Tells the operator and the event log, once, what the tester's configuration asks for in vain.
void reportUnservedEquipment();

} // namespace engine::link
