#pragma once

#include "engine/devices/smbsetup/draft.h"

namespace engine::devices::smb {

// The registers that every smart battery has, for a position's list or for its header.
FieldRows standardRows(ListKind kind);

} // namespace engine::devices::smb
