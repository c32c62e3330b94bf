#include "engine/base/guard.h"

#include "engine/base/sysevents.h"

namespace engine::base {

void reportFailure(int place, const QString &sentence, int channel) noexcept
{
    ReportSysEvent(
        {.SysEventType = 0, .SysEventID = 102, .P1 = place, .Chan = channel, .WinErrorStr = sentence});
}

} // namespace engine::base
