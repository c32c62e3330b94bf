#pragma once

#include "engine/base/unit.h"

#include <functional>
#include <map>

// A board keeps nothing over a reset: its loader asks for the firmware, and then it needs its settings again.
// That takes many seconds. It is done piece by piece, and the program goes on in between.
namespace engine::link {

Unit &downloadUnit();

// Channel boards of system type 7 get theirs from their processor boards, the EDA board from its own link.
bool needsImageFromHere(int board);
// Returns whether anything does: another download, an image that is missing, or processor boards that are to
// be programmed first. The operator is told once of what needs his help.
bool tellWhatPreventsDownload(int board);

// Begins it, one at a time: its board stands in the front end's `downloadBoard` meanwhile, and the others are
// polled.
void DownloadFirmwareFiles(int board);
bool isDownloadUnderWay();
// By board, each with its number in this run of the program. A long wait for processor boards is none. The
// servers of smart batteries, which load and start their modules, have numbers below 0.
std::map<int, int> setUpsUnderWay();
// For who has brought a channel board its firmware in another way. `ended` is called when its tests go on.
void setUpAfterDownload(int board, std::function<void()> ended);

// A channel board of system type 7 leaves its loader by itself, maybe before its turn comes.
void noteFirmwareRequest(int board);
// For a channel board of system type 6 that has its image, or of type 7: its processor boards come first.
// That may take minutes, in which other boards have their turn.
void waitForProcessors(int board);
// Meanwhile the board counts as lost, also when it runs: it has neither calibrations nor tests, and takes
// only polls and resets.
bool awaitsSetUp(int board);
// Starts and resumes wait until it has been set up.
bool hasYetToTakeTests(int board);

// With the next piece, which takes a moment. False when none is due. While others wait for their turn it
// takes no more than half of the time.
bool goOnWithSetUp(bool othersWait = false);
// For a command that needs the board's tests. Does nothing from inside a piece or a poll.
void finishSetUp(int board);
// Until its tests go on. The states of its channels stay as they were before the reset.
bool isBeingSetUp(int board);
// Until its last channel has its test: another request would meet a board with half of its settings. A stop
// holds all the same, and is repeated afterwards.
bool hearsOnlyItsSetUp(int board);

// The board is polled again, and first tells what its channels have done since they were set up: their states
// must not follow from what was known before.
void endDownload(int board);

// Tests may have run on it without the program, whose data points would be lost.
void resetForDownload(int board);
// One that fell silent in its set-up has to begin anew.
void resetWhenInReach(int board);
// For a board that answers again. Returns whether it was due.
bool resetIfDue(int board);

} // namespace engine::link
