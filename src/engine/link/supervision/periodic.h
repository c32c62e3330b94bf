#pragma once

#include "engine/api/link.h"
#include "engine/base/unit.h"

// The housekeeping that the front end's timers drive: the exports UpdateTimer, CheckActivity and
// VBInitComplete.
namespace engine::link {

Unit &periodicUnit();

// Does what CheckActivity does when the millisecond clock reads `now`. Returns false after a stall.
bool checkActivityAt(quint64 now, qint32 expectedMs);

// The thread has loaded firmware for so long, and polled the other boards. That is no part of a stall.
void excuseWait(qint64 milliseconds);

} // namespace engine::link
