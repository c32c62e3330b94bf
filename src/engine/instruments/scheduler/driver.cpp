#include "engine/instruments/scheduler/driver.h"

#include "engine/base/events/sysevents.h"
#include "engine/link/wire/boardtable.h"

namespace engine::instruments {

void Measurement::report(int event, int P3) const
{
    base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                          .SysEventID = event,
                          .P1 = FRANum,
                          .P2 = MuxChan,
                          .P3 = P3,
                          .Brd = link::boardNumberOf(TestChan),
                          .Chan = TestChan});
}

} // namespace engine::instruments
