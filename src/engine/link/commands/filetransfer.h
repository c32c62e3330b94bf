#pragma once

#include "boards/firmware.h"
#include "engine/link/commands/boardwork.h"

// Firmware and processor images. Replies are waited for but not examined: a failure means that the file could
// not be read, and then nothing was sent.
namespace engine::link {

using boards::Processor;

// Sends a file to the board that stands in `downloadBoard`: no poll may reach it between two blocks.
BoardWork SendFileToBoard(int board, QString path);
Result<void> SendBinSegmentFile(int board, Processor target, const QString &path);

} // namespace engine::link
