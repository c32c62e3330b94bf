#pragma once

#include <functional>

namespace frontend {

// Between the parts of long work: a cell that must stand can't wait for all of it. The stops of channels that
// are `heldBack` stay pending.
void serveShellStops(const std::function<bool(int channel)> &heldBack);

// Serves every channel's request record in the shared block. What the channel's state doesn't allow stays
// pending; what is malformed is dropped. Both are marked as refused.
void HandleRemoteCommands();

} // namespace frontend
