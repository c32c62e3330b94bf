#pragma once

#include "calibration/core/tester/tester.h"
#include "platform/processes/instancelock.h"

// What comes before the main window. The sentences are for the operator; an empty one ends the program
// silently.
namespace calibration {

bool isSystemSetUp();
// Whether this user may set up a system.
bool isAdministrator();

// Of this program, for as long as it runs. Refuses beside another one.
Result<platform::InstanceLock> takeLock();
// Refuses beside a running tester.
Result<void> checkAlone();
// No tester program starts on the system while this is held. Nothing on a drive without locks.
Result<std::optional<platform::InstanceLock>> lockSystem();
// The same. Makes the folders and files that every system has.
Result<Paths> prepareSystem();
// No tester program drives the boards while this is held, whatever its home. Nothing without an adapter.
Result<std::optional<platform::InstanceLock>> lockAdapter(const Tester &tester);

// The first channel without a test; nothing when each has one.
std::optional<int> firstFreeChannel(const Tester &tester);

// All settings but those of the service installation, to a folder beside them. The sentence for the operator.
QString copyConfigFiles(const Tester &tester);

// Numbers of the channels whose calibration still has a slope of exactly 1, separated by ", ".
QString CheckForDefaults(const Tester &tester);

} // namespace calibration
