#pragma once

#include "engine/devices/smb4/setup/draft.h"

// The saving of what the operator has edited.
namespace engine::devices::smb4 {

void sendModuleList(Place place);
// Into the tables and to the module; the caller stores the files.
Result<void> applyPosition(Place place, const PositionDraft &draft);
Result<void> SavePos(Place place, const PositionDraft &draft); // with the files

} // namespace engine::devices::smb4
