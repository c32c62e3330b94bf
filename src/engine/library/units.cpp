#include "engine/api/exports.h"
#include "engine/base/arrays.h"
#include "engine/base/callbacks.h"
#include "engine/base/clocks.h"
#include "engine/base/computer.h"
#include "engine/base/datafiles.h"
#include "engine/base/debugsettings.h"
#include "engine/base/disksync.h"
#include "engine/base/fracalibration.h"
#include "engine/base/maintimer.h"
#include "engine/base/neighbours.h"
#include "engine/base/positions.h"
#include "engine/base/procstore.h"
#include "engine/base/profiling.h"
#include "engine/base/remoteusers.h"
#include "engine/base/safemessage.h"
#include "engine/base/shared.h"
#include "engine/base/sysevents.h"
#include "engine/base/testinfo.h"
#include "engine/link/outputs.h"
#include "engine/link/polling.h"
#include "engine/link/services.h"
#include "engine/link/transport.h"
#include "engine/link/unserved.h"
#include "engine/start/startmessage.h"

#include "platform/file.h"

namespace engine {
namespace {

// In the order of loading; they are unloaded in reverse. A unit may use those above it at both times.
constexpr Unit &(*units[])() = {
    base::sharedUnit,
    base::arraysUnit,
    base::neighboursUnit,
    base::callbacksUnit,
    base::clocksUnit,
    base::profilingUnit,
    base::computerUnit,
    base::testInfoUnit,
    base::fraCalibrationUnit,

    // System events and messages
    base::sysEventsUnit,
    base::safeMessagesUnit,

    // Settings and stores
    base::diskSyncUnit,
    base::debugSettingsUnit,
    base::remoteUsersUnit,
    base::positionsUnit,
    base::procStoreUnit,

    // Data files
    base::dataFilesUnit,

    // Board link
    link::transportUnit,
    link::outputsUnit,
    link::unservedUnit,
    link::pollingUnit,

    // Test start
    start::startMessageUnit,

    // The main timer comes last, so that no tick finds a unit gone.
    base::mainTimerUnit,
};

// Each subsystem enters what the ones below it call.
void introduceNeighbours(base::Neighbours &neighbours)
{
    link::introduceTo(neighbours);
    neighbours.SetPosStatusDLL = SetPosStatusDLL;
}

} // namespace

extern "C" void LibraryAttach()
{
    platform::raiseOpenFileLimit(); // every channel holds its data file open
    for (const auto unit : units)
        unit().load();
    introduceNeighbours(base::neighbours());
}

extern "C" void LibraryDetach()
{
    for (auto unit = std::rbegin(units); unit != std::rend(units); ++unit)
        (*unit)().unload();
}

} // namespace engine
