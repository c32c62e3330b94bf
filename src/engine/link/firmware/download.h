#pragma once

#include "engine/base/unit.h"
#include "platform/result.h"

// A board keeps nothing over a reset: its loader asks for the firmware, and then it needs its settings again.
namespace engine::link {

Unit &downloadUnit();

// When it is missing the operator is told, once.
bool hasFirmwareImage(int board);
// Not when it is missing, nor soon after one that its board's processor board should have finished.
bool isDownloadDue(int board);

// One at a time: its board stands in the front end's `downloadBoard` meanwhile, and the others are polled.
void DownloadFirmwareFiles(int board);
// The board is polled again, and first tells what its channels have done since they were set up: their states
// must not follow from what was known before.
void endDownload(int board);

// Gives a channel board that has its firmware its configuration, its calibrations and its tests, which takes
// many seconds on a wide one. So no test goes on before the board is polled again, and its channels are
// watched. False when it falls silent meanwhile.
bool configureChannelBoard(int board);
// Tests may have run on it without the program, whose data points would be lost.
void resetForDownload(int board);
// For a board that answers again. One that fell silent in its set-up has to begin anew.
void resetIfDue(int board);

void SendAuxDownloadNotice(int board);

void SendBoardWordPair(int board, quint16 first, quint16 second);

} // namespace engine::link
