#pragma once

#include "engine/base/subsystem.h"

// The start and the end of the SMB4 link. CloseSMB4 is an export.
namespace engine::devices::smb4 {

// The link with its setup, plug-ins and firmware loader, and the refresh of batteries.
Subsystem subsystem();

void InitSMB4Link();
void SMB4Timer100msTick();

} // namespace engine::devices::smb4
