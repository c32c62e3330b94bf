#pragma once

#include "platform/files/inifile.h"
#include "procedure_editor/core/vocabulary/codes.h"

// What an E-Chamber step can set, by the type of the chamber.
namespace editor {

EndKinds endsOfConfiguredChamber();
// What any of the chambers in ChamberMaster.ini can.
EndKinds endsOfListedChambers(const platform::IniFile &chamberMaster);

} // namespace editor
