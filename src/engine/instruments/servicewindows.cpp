/*
 * Opens the two service windows on request and tells whether they are visible. Each has its slot
 * in one unit that the exported functions share, and these run guarded, the two that ask for
 * visibility giving 0 on failure.
 */
#include "engine/instruments/servicewindows.h"

#include "engine/api/instruments.h"
#include "engine/base/events/guard.h"
#include "engine/instruments/mux/assignmentform.h"
#include "engine/instruments/network/ipform.h"

namespace engine::instruments {
namespace {

constexpr int windowPlace = 1511;

struct Windows {
    widgets::WindowSlot assignment, devices;

    ~Windows() { assignment.close(); } // which switches off what was connected by hand
};

constinit UnitOf<Windows> windows;

} // namespace

Unit &serviceWindowsUnit()
{
    return windows;
}

// Destroying the unit closes this window as well, but that may be after the scheduler has closed,
// so CloseFRA calls this first.
void closeAssignmentWindow()
{
    windows->assignment.close();
}

extern "C" void SetFRAMUX()
{
    base::guarded(windowPlace, [] { windows->assignment.open([] { return new AssignmentForm; }); });
}

extern "C" qint16 SetFRAMUXVisible()
{
    return base::guarded<qint16>(windowPlace, 0,
                                 [] { return records::wordBool(windows->assignment.isVisible()); });
}

extern "C" void IPDeviceStatus()
{
    base::guarded(windowPlace, [] { windows->devices.open([] { return new TIPForm; }); });
}

extern "C" qint16 IPDeviceStatusVisible()
{
    return base::guarded<qint16>(windowPlace, 0,
                                 [] { return records::wordBool(windows->devices.isVisible()); });
}

} // namespace engine::instruments
