#pragma once

#include "engine/base/unit.h"

#include "platform/result.h"

#include <QtGlobal>

// The laboratory's doors stay locked while channels run, and for ten minutes afterwards.
namespace engine::link {

struct Doors {
    bool locked = false;
    bool leftLocked = false; // by the program's last run
    bool countdownRunning = false;
    qint32 seconds = 0; // of the countdown, so far
};

Unit &doorsUnit();
Doors &doors();

Result<void> LoadDoors();
// Not while the board is out of reach or waits for its firmware. The order would be lost.
bool canMoveBolts(int board);
void SendDoorLock(int board);
// One step of five seconds; the last one unlocks the doors, or the first after it that can.
void DoorUnlockCountdown(int board);

} // namespace engine::link
