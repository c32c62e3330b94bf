#pragma once

#include "engine/base/unit.h"

// The windows behind the exports SetFRAMUX and IPDeviceStatus.
namespace engine::instruments {

Unit &serviceWindowsUnit();
// Before the scheduler's units go.
void closeAssignmentWindow();

} // namespace engine::instruments
