#include "engine/base/subsystem.h"

#include "engine/base/neighbours/instruments.h"
#include "engine/instruments/drivers/drivers.h"
#include "engine/instruments/scheduler/scheduler.h"

namespace engine::instruments {
namespace {

void enterCalls()
{
    enterSchedulerCalls();
    neighbours::instruments().InitFRA = [] { scheduler().Init(makeDriver); };
}

} // namespace

Subsystem subsystem()
{
    return {.units = {&schedulerUnit()}, .enterCalls = enterCalls};
}

} // namespace engine::instruments
