#pragma once

#include "platform/result.h"

#include <optional>
#include <vector>

// System type 1 combines all channels of a board alike, in groups of 1 (not combined), 2, 4, 8, 16 or 32.
// Nothing is stored or sent here: the maintenance window stores the tables when it is left.
namespace engine::dialogs {

// Those whose channels are all available or blocked.
std::vector<int> combinableBoards();

// Nothing when the board's groups follow no such pattern.
std::optional<int> groupSizeOf(int board);

// Undoes the present groups first. Fails, and changes nothing, when the board is no longer combinable.
Result<void> combineBoard(int board, int groupSize);

} // namespace engine::dialogs
