#pragma once

#include "boards/frame.h"
#include "platform/result.h"
#include "records/forward.h"

#include <vector>

// The images that the boards run, and how they reach a board that sits in its loader.
namespace boards {

// The names of the files in the installation's root.
const char *channelBoardImage(int systemType, const records::TVBBrdTypeStruct &board, bool isOnUdp);
// Of a system type whose channel boards are all alike; null for the others.
const char *commonChannelImage(int systemType);
inline constexpr char auxBoardImage[] = "v5_ai.bin";

bool takesSecondGenImage(const records::TVBBrdTypeStruct &board);

// In blocks of 1000 bytes, one each `blockIntervalMs`. A failure means that the file could not be read.
inline constexpr quint16 blockIntervalMs = 50;
Result<std::vector<MsgType>> fileFrames(int board, const QString &path);

enum class Processor : quint8 { Com1 = 1, DsPic1 = 2, Com2 = 3, DsPic2 = 4 }; // of a high-power board
Result<std::vector<MsgType>> imageFrames(int board, Processor target, const QString &path);

} // namespace boards
