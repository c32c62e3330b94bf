#pragma once

#include "platform/result.h"

namespace frontend {

// Requests that an earlier run of the program has served, and whose files it could not delete.
Result<void> LoadServedRequests();
// Start requests from long before this run of the program are refused: other cells may lie there by now.
void noteOutdatedStarts();

// Serves the request files in the folder RemoteCtrl and keeps its status files true. Once a second, while the
// feature is on.
void ProcessRemoteCtrlFiles();

} // namespace frontend
