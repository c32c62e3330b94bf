#pragma once

#include "engine/base/unit.h"
#include "engine/remote/users/sessions.h"

// Files on their way to or from clients, in acknowledged blocks. A client has one transfer at a time.
namespace engine::remote {

Unit &transfersUnit();

// What has arrived of a file stays: some clients end a file by falling silent.
void endTransfer(const Client &client);
void endIdleTransfers(quint64 nowMs);

} // namespace engine::remote
