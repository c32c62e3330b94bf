#pragma once

#include "engine/base/unit.h"

// The laboratory around the channels: the interlock and smoke inputs of the alarm board, faults of the
// chambers, and the doors.
namespace engine::link {

struct Alarms {
    bool interlock = false;
    bool smoke = false;
};

Unit &alarmsUnit();

// Suspends every test on an alarm. It doesn't latch: every five bad readings in a row raise it again.
Alarms superviseAlarmInputs();
void superviseChamberFaults();
// Locks them while a channel is active, and tells the operator of the alarms.
void superviseDoors(bool anyChannelIsActive, Alarms alarms);

// Once a second.
void DoorUnlockTimer();

} // namespace engine::link
