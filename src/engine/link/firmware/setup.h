#pragma once

#include "engine/link/commands/boardwork.h"

// What a board that was reset gets once it has its firmware. A piece of this work is at most one channel's,
// and the program goes on in between.
namespace engine::link {

// Also notes which image the board has, once it has everything.
BoardWork setUpBoard(int board);
// A channel board's part: its configuration, its calibrations and its tests, which takes many seconds on a
// wide one. So no test goes on before the board is polled again, and its channels are watched. One that falls
// silent meanwhile is reset when it answers.
BoardWork configureChannelBoard(int board);

// Whether the board sat in its loader at its last answer.
bool isInLoader(int board);
// Whether the board has lost its outputs: from its reset until it is set up again.
bool hasLostOutputs(int board);

void SendAuxDownloadNotice(int board);

void SendBoardWordPair(int board, quint16 first, quint16 second);

} // namespace engine::link
