#include "engine/base/events/guard.h"

#include "engine/base/events/sysevents.h"

namespace engine::base {

void reportFailure(int place, const QString &sentence, int channel, bool isCausedOutside) noexcept
{
    // The operator reads P1 as the number of the call; whoever evaluates the records looks for it in P2.
    constexpr int routineFailedEvent = 102;
    ReportSysEvent({.SysEventID = routineFailedEvent,
                    .P1 = place,
                    .P2 = place,
                    .Chan = channel,
                    .WinErrorStr = sentence,
                    .isCausedOutside = isCausedOutside});
}

} // namespace engine::base
