/*
 * Reports a system event about a measurement, with its unit and mux channel in P1 and P2. The
 * board number follows from the test channel, and is -1 when there is none.
 */
#include "engine/instruments/scheduler/driver.h"

#include "engine/base/events/sysevents.h"
#include "engine/link/wire/boardtable.h"

namespace engine::instruments {

void Measurement::report(int event, int P3, const QString &text) const
{
    base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                          .SysEventID = event,
                          .P1 = FRANum,
                          .P2 = MuxChan,
                          .P3 = P3,
                          .Brd = TestChan < 0 ? -1 : link::boardNumberOf(TestChan),
                          .Chan = TestChan,
                          .WinErrorStr = text});
}

} // namespace engine::instruments
