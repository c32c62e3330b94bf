#pragma once

// A combined channel has taken over the channels that follow it, which are Blocked.
namespace frontend {

// Reads the combinations anew, frees the channels that no longer follow one and blocks those that do.
void UpdateCombined();

// A follower that still has a test keeps its state, and with it its supervision, until it is free.
void blockFreeFollowers();

} // namespace frontend
