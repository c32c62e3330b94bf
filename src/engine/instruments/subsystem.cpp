/*
 * Joins the network, the scheduler and the service windows into one subsystem, and fills in the
 * calls through which its neighbours start and close the analyzers.
 */
#include "engine/base/subsystem.h"

#include "engine/base/neighbours/instruments.h"
#include "engine/instruments/drivers/drivers.h"
#include "engine/instruments/network/network.h"
#include "engine/instruments/scheduler/scheduler.h"
#include "engine/instruments/servicewindows.h"
#include "fralib/library/exports.h"

namespace engine::instruments {
namespace {

void enterCalls()
{
    enterNetworkCalls();
    enterSchedulerCalls();
    neighbours::instruments().InitFRA = [] { scheduler().Init(DriverFactory()); };
    neighbours::instruments().FRAdllVersion = [] { return std::optional(fralib::FRAdllVersion()); };
    neighbours::instruments().CloseFRA = [] {
        // Closing the window switches off what was connected by hand, which has to happen while
        // the scheduler still has its units.
        closeAssignmentWindow();
        scheduler().Close();
    };
}

} // namespace

Subsystem subsystem()
{
    return {.units = {&networkUnit(), &schedulerUnit(), &serviceWindowsUnit()}, .enterCalls = enterCalls};
}

} // namespace engine::instruments
