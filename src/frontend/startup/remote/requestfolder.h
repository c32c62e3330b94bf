#pragma once

namespace frontend {

// Serves the request files in the folder RemoteCtrl and keeps its status files true. Once a second, while the
// feature is on.
void ProcessRemoteCtrlFiles();

} // namespace frontend
