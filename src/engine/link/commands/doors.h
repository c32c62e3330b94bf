#pragma once

#include "engine/base/unit.h"

#include "platform/result.h"

#include <QtGlobal>

// The laboratory's doors stay locked while channels run, and for ten minutes afterwards.
namespace engine::link {

struct Doors {
    bool locked = false;
    bool mayBeLocked = false; // by the program's last run, or by an order whose answer got lost
    bool countdownRunning = false;
    qint32 seconds = 0; // of the countdown, so far
};

Unit &doorsUnit();
Doors &doors();

Result<void> LoadDoors();
// False while the board is out of reach or waits for its firmware: the order would be lost.
bool canMoveBolts(int board);
// Returns false when the board has missed the order.
bool SendDoorLock(int board);
// Takes one step of five seconds; the last one unlocks the doors, or the first after it that can.
void DoorUnlockCountdown(int board);
bool isUnlockingOverdue();

} // namespace engine::link
