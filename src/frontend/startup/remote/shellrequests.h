#pragma once

namespace frontend {

// Serves every channel's request record in the shared block. What the channel's state doesn't allow stays
// pending; what is malformed is dropped. Both are marked as refused.
void HandleRemoteCommands();

} // namespace frontend
