#pragma once

#include "engine/base/unit.h"
#include "engine/devices/smb4/setup/positionsetup.h"
#include "engine/devices/smbsetup/assignment.h"

// What each position reads. For the UI thread; the link's threads work on copies.
namespace engine::devices::smb4 {

Unit &tablesUnit();

// From the two setup files, which are then written anew. A file that can't be read is set aside.
void loadTables(int boards);
// Writes them in the background, and tells the operator if that fails. With StorePositions, the channels'
// position records too.
void StoreSMB4Setup(bool StorePositions);
void waitUntilSetupIsStored();

int boardCount(); // 0 until the link has been started
bool exists(Place place);
// An empty one for a place that doesn't exist.
const PositionSetup &setupOf(Place place);
// Hands the result to the link as well.
void changeSetup(Place place, const std::function<void(PositionSetup &)> &change);

bool &Verify_Unload();
bool &Autosave_Unload();

std::optional<Place> placeOfChannel(int channel);

} // namespace engine::devices::smb4
