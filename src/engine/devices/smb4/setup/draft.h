#pragma once

#include "engine/devices/smb4/setup/positionsetup.h"
#include "engine/devices/smbsetup/draft.h"

// Between a position's setup and the operator's texts.
namespace engine::devices::smb4 {

QStringList smb4TypeNames();

FieldRows rowsOf(const TSMB4Setup &list, ListKind kind);
PositionDraft draftOf(const PositionSetup &setup);
// A failure changes nothing.
Result<void> applyDraft(const PositionDraft &draft, PositionSetup &setup);

} // namespace engine::devices::smb4
