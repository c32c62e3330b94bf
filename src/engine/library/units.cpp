/*
 * Loads and unloads the engine's units in one fixed order. Attaching walks the list from front to
 * back and lets the subsystems enter their calls after the last load; detaching walks it
 * backwards. Both build the list anew from subsystems(), so the order written there governs both
 * directions.
 */
#include "engine/api/base.h"
#include "engine/base/subsystem.h"
#include "engine/base/timing/maintimer.h"
#include "platform/files/file.h"

namespace engine {

// clang-format off
namespace base { Subsystem subsystem(); }
namespace link { Subsystem subsystem(); }
namespace start { Subsystem subsystem(); }
namespace exec { Subsystem subsystem(); }
namespace watchdogs { Subsystem subsystem(); }
namespace prompts { Subsystem subsystem(); }
namespace devices { Subsystem subsystem(); }
namespace instruments { Subsystem subsystem(); }
namespace dialogs { Subsystem subsystem(); }
namespace customer { Subsystem subsystem(); }
namespace calibration { Subsystem subsystem(); }
namespace remote { Subsystem subsystem(); }
// clang-format on

namespace {

// From the lowest to the highest.
std::vector<Subsystem> subsystems()
{
    return {
        base::subsystem(),
        link::subsystem(),
        start::subsystem(),
        exec::subsystem(),
        watchdogs::subsystem(),
        prompts::subsystem(),
        devices::subsystem(),
        instruments::subsystem(),
        dialogs::subsystem(),
        customer::subsystem(),
        calibration::subsystem(),
        remote::subsystem(),
        // The main timer comes last, so that no tick finds a unit gone.
        {.units = {&base::mainTimerUnit()}},
    };
}

std::vector<Unit *> allUnits()
{
    // Holds bare pointers: the Subsystem objects are gone after the loop, so the units themselves
    // must live elsewhere.
    std::vector<Unit *> units;
    for (const Subsystem &subsystem : subsystems())
        units.insert(units.end(), subsystem.units.begin(), subsystem.units.end());
    return units;
}

} // namespace

extern "C" void LibraryAttach()
{
    platform::raiseOpenFileLimit(); // every channel holds its data file open
    for (Unit *unit : allUnits())
        unit->load();
    // A second pass, so that enterCalls of a low subsystem already finds the units of the higher
    // ones loaded.
    for (const Subsystem &subsystem : subsystems())
        subsystem.enterCalls();
}

extern "C" void LibraryDetach()
{
    const std::vector<Unit *> units = allUnits();
    // Backwards, so that a unit goes before those loaded ahead of it; the main timer is the first.
    for (auto unit = units.rbegin(); unit != units.rend(); ++unit)
        (*unit)->unload();
}

} // namespace engine
