#pragma once

#include "platform/result.h"

// Neighbouring channels that run in parallel as one: the first is the master, its followers are Blocked. The
// callers check that the channels are idle, and store and send what has changed.
namespace engine::base {

// For the operator after every change: both directions rewrite the master's limits.
inline constexpr char combinationReminder[] = "Remember to check the current and power safety values.";

enum class GroupCurrentLimit { FullScale, SumOfLimits };

// The master gets the sum of the full scales, and the power limit that goes with it. None of the channels may
// belong to a group.
void joinChannels(int master, int followers, GroupCurrentLimit limit);

// The master gets its own full scale back, also as its limit; the followers, which never lost theirs, become
// Available. Nothing happens to a channel that is no master.
void splitChannels(int master);

// combCh.cfg, for all channels.
Result<void> StoreCombinedChannels();

} // namespace engine::base
