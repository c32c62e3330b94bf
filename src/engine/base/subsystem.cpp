/*
 * Names the units that this room adds to the engine. The engine goes through the list forwards to
 * load them and backwards to unload them, so the list itself settles which unit may rely on which.
 */
#include "engine/base/subsystem.h"

#include "engine/base/computer.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/table.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/recording/testinfo.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/base/stores/disksync.h"
#include "engine/base/stores/fracalibration.h"
#include "engine/base/stores/positions.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/stores/recordfiles.h"
#include "engine/base/stores/remoteusers.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/base/timing/clocks.h"
#include "engine/base/timing/profiling.h"
#include "engine/base/timing/sequence.h"

namespace engine::base {

// A new unit belongs behind all those that it uses while loading or unloading. The shared state
// and the arrays stand at the front, so the units behind them can use both at either time.
// `enterCalls` is left at its default, which enters nothing.
Subsystem subsystem()
{
    return {.units = {
                &sharedUnit(),      &arraysUnit(),         &neighbours::tableUnit(), &callbacksUnit(),
                &clocksUnit(),      &paceUnit(),           &profilingUnit(),         &computerUnit(),
                &testInfoUnit(),    &fraCalibrationUnit(), &sysEventsUnit(),         &safeMessagesUnit(),
                &diskSyncUnit(),    &debugSettingsUnit(),  &remoteUsersUnit(),       &unreadSettingsUnit(),
                &positionsUnit(),   &runningStepsUnit(),   &procStoreUnit(),         &dataFilesUnit(),
                &globalFlagsUnit(),
            }};
}

} // namespace engine::base
