#pragma once

#include "engine/base/unit.h"
#include "platform/result.h"

// The one gate for the equipment and the requests of boards that the board link can't serve.
namespace engine::link {

Unit &unservedUnit();

// Fails on a tester with equipment that would be neither read nor watched.
Result<void> checkTesterIsServed();

// Fails on a channel that relies on the PC to stop it at a limit. Its board watches only the safe voltages.
Result<void> checkLimitsAreWatched(int channel);

// Tells the operator and the event log, once, what the tester's configuration asks for in vain.
void reportUnservedEquipment();

// The same, once for each `need`, of something that a board has asked for: "Board 2 asks for its firmware".
void reportUnserved(const QString &need, int channel = -1);

} // namespace engine::link
