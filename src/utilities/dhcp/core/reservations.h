#pragma once

#include "utilities/dhcp/core/clienttable.h"

namespace dhcp {

// The devices whose addresses stand in the tester's settings, so that nobody else gets one of them.
// Fails when a file can't be read; a missing one has no devices.
Result<std::vector<TClient>> reservations(const QString &systemFolder);

} // namespace dhcp
