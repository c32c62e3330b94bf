#pragma once

#include "boards/firmware.h"

// Firmware and processor images. Replies are waited for but not examined: a failure means that the file could
// not be read, and then nothing was sent.
namespace engine::link {

using boards::Processor;

// While the board is the front end's download board, the others are polled between its blocks.
Result<void> SendFileToBoard(int board, const QString &path);
Result<void> SendBinSegmentFile(int board, Processor target, const QString &path);

} // namespace engine::link
