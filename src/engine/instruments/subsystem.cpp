#include "engine/base/subsystem.h"

#include "engine/base/neighbours/instruments.h"
#include "engine/instruments/drivers/drivers.h"
#include "engine/instruments/scheduler/scheduler.h"
#include "fralib/library/exports.h"

namespace engine::instruments {
namespace {

void enterCalls()
{
    enterSchedulerCalls();
    neighbours::instruments().InitFRA = [] { scheduler().Init(makeDriver); };
    neighbours::instruments().FRAdllVersion = [] { return std::optional(fralib::FRAdllVersion()); };
}

} // namespace

Subsystem subsystem()
{
    return {.units = {&schedulerUnit()}, .enterCalls = enterCalls};
}

} // namespace engine::instruments
