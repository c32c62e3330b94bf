#pragma once

#include "engine/base/unit.h"
#include "platform/result.h"

// The laboratory around the channels: the interlock and smoke inputs of the alarm board, faults of the
// chambers, and the doors.
namespace engine::link {

struct Alarms {
    bool interlock = false;
    bool smoke = false;

    bool areAny() const { return interlock || smoke; }
};

Unit &alarmsUnit();

Result<void> LoadAlarmInputs();
// Suspends every test on an alarm. It doesn't latch: every five bad readings in a row raise it again.
Alarms superviseAlarmInputs();
// Comes with each round of polls. While the ticks are late it takes their readings, on which the next look
// acts.
void countAlarmInputs();
// For long work to call again and again while no tick comes: looks at the alarm inputs, the chambers' faults
// and the software limits as the ticks would, and tells the operator. It lets no events run.
void superviseMeanwhile();
// Does the same behind a poll of the boards that are due.
void pollAndSupervise();
// A status from the last run of the program says nothing of the alarm inputs; until the next one all is well.
void forgetAlarmInputs();
void superviseChamberFaults();
// For the operator: which chambers have failed, while a test stands for it. Otherwise empty.
QString failedChambersText();
// Locks the doors while a cell is driven, and tells the operator of the alarms.
void superviseDoors(bool anyCellIsDriven, Alarms alarms);

// To be called once a second.
void DoorUnlockTimer();

} // namespace engine::link
