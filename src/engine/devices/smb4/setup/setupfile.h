#pragma once

#include "engine/devices/smb4/setup/positionsetup.h"
#include "platform/result.h"

// SMB4Setup.cfg and SMB4HeaderSetup.cfg. Both describe the plug-ins; they differ in the list of a position
// that they hold.
namespace engine::devices::smb4 {

using ListOfFile = TSMB4Setup PositionSetup::*;

// Into tables that have their boards already. A failure changes nothing.
Result<void> readSetupFile(QByteArray content, ListOfFile list, SetupTables &tables);
QByteArray setupFileOf(const SetupTables &tables, ListOfFile list);

} // namespace engine::devices::smb4
