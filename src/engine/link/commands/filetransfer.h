#pragma once

#include "platform/result.h"
#include "records/boardmessage.h"

#include <vector>

// Firmware and processor images, in blocks of 1000 bytes. Replies are waited for but not examined: a failure
// means that the file could not be read, and then nothing was sent.
namespace engine::link {

// While the board is the front end's download board, the others are polled between its blocks.
Result<void> SendFileToBoard(int board, const QString &path);

// What SendFileToBoard would send, for a caller that keeps the pace itself.
inline constexpr quint16 blockIntervalMs = 50;
Result<std::vector<records::MsgType>> fileFrames(int board, const QString &path);

enum class Processor : quint8 { Com1 = 1, DsPic1 = 2, Com2 = 3, DsPic2 = 4 }; // of a high-power board

Result<void> SendBinSegmentFile(int board, Processor target, const QString &path);

} // namespace engine::link
