#pragma once

#include "engine/calibration/channel/maintenance.h"

// Paralleling neighbouring channels of a board. A group is told by the number of its master's followers.
namespace engine::calibration {

// The groups that the channel can have, beginning with 0; none on a board that can't combine.
// `boardLimit` is how many of the board's channels may form a group.
std::vector<int> groupsOffered(int channel, int boardLimit);

// These store the change and return the group's channels, which then are to be sent to their board.
Result<std::vector<int>> combineChannels(int master, int followers);
// The former members stay taken until the steps that it adds have brought each of them to rest.
Result<std::vector<int>> UncombineChannels(int master, Sequence &steps);

} // namespace engine::calibration
