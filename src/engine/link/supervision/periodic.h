#pragma once

#include "engine/api/link.h"
#include "engine/base/unit.h"

// The housekeeping that the front end's timers drive: the exports UpdateTimer, CheckActivity and
// VBInitComplete.
namespace engine::link {

Unit &periodicUnit();

// What CheckActivity does when the millisecond clock reads `now`. False after a stall.
bool checkActivityAt(quint64 now, qint32 expectedMs);

// For so long the thread has loaded firmware, polling the other boards. That is no part of a stall.
void excuseWait(qint64 milliseconds);

} // namespace engine::link
