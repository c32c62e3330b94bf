/*
 * Writes an event's type, code, first parameter and error text to Qt's warning log.
 */
#include "engine/base/sysevents.h"

namespace engine::base {

void ReportSysEvent(const SysEvent &event) noexcept
{
    qWarning() << "System event" << event.SysEventType << event.SysEventID << event.P1 << event.WinErrorStr;
}

} // namespace engine::base
