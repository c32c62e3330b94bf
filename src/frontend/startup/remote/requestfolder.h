#pragma once

#include "platform/result.h"

namespace frontend {

// Requests that an earlier run of the program has served, and whose files it could not delete.
Result<void> LoadServedRequests();

// Serves the request files in the folder RemoteCtrl and keeps its status files true. Once a second, while the
// feature is on.
void ProcessRemoteCtrlFiles();

} // namespace frontend
