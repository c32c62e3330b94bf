#include "engine/base/guard.h"

#include "engine/base/sysevents.h"

namespace engine::base {

void reportFailure(int place, const QString &sentence, int channel) noexcept
{
    // The operator reads P1 as the number of the call; whoever evaluates the records looks for it in P2.
    ReportSysEvent({.SysEventID = 102, .P1 = place, .P2 = place, .Chan = channel, .WinErrorStr = sentence});
}

} // namespace engine::base
