#pragma once

// What the polling does for a smart-battery board. `board` counts all boards.
namespace engine::link {

// Files the last reply, which brings the fields of one position; after a time-out marks all fields as unread.
void HandleSmbScanReply(int board, bool timedOut);

} // namespace engine::link
