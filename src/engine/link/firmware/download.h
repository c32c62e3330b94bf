#pragma once

#include "engine/base/unit.h"

#include <functional>
#include <map>

// A board keeps nothing over a reset: its loader asks for the firmware, and then it needs its settings again.
// That takes many seconds. It is done piece by piece, and the program goes on in between.
namespace engine::link {

Unit &downloadUnit();

// Channel boards of system type 7 get their image from their processor boards, the EDA board from its own
// link.
bool needsImageFromHere(int board);
// Returns whether another download, a missing image, or processor boards that are to be programmed first
// prevent this one. The operator is told once of what needs his help.
bool tellWhatPreventsDownload(int board);

// Whether the watchdogs send the board its image, between the polls.
bool takesPacedDownload(int board);
// Begins a board's download. There is one at a time: its board stands in the front end's `downloadBoard`
// meanwhile, and the others are polled.
void DownloadFirmwareFiles(int board);
bool isDownloadUnderWay();
// The boards that are being set up, each with the number of its set-up in this run of the program. A long
// wait for processor boards is none. The servers of smart batteries, which load and start their modules, have
// numbers below 0.
std::map<int, int> setUpsUnderWay();
// For whoever has brought a channel board its firmware in another way. `ended` is called when the board's
// tests go on.
void setUpAfterDownload(int board, std::function<void()> ended);

// A channel board of system type 7 leaves its loader by itself, maybe before its turn comes.
void noteFirmwareRequest(int board);
// The processor boards of a channel board come first, on system type 6 when it has its image, and on type 7.
// That may take minutes, in which other boards have their turn.
void waitForProcessors(int board);
// Whether the board waits for its processor boards, or for its turn behind that. It counts as lost meanwhile,
// also when it runs: it has neither calibrations nor tests, and takes only polls and resets.
bool awaitsSetUp(int board);
// Whether the board is still to be set up, or is being. Starts and resumes wait for that.
bool hasYetToTakeTests(int board);
// Whether that is so and the board answers, so that its tests are soon back.
bool willTakeTests(int board);

// Does the next piece of the set-up, which takes a moment. Returns false when none is due. While others wait
// for their turn it takes no more than half of the time.
bool goOnWithSetUp(bool othersWait = false);
// Waits for the end of the board's set-up, for a command that needs its tests. Does nothing from inside a
// piece or a poll.
void finishSetUp(int board);
// Whether the set-up is under way, until the board's tests go on. The states of its channels stay as they
// were before the reset.
bool isBeingSetUp(int board);
// Whether any other command has to wait: until the last channel has its test, it would meet a board with half
// of its settings. A stop holds all the same, and is repeated afterwards.
bool hearsOnlyItsSetUp(int board);

// Has the board polled again. It first tells what its channels have done since they were set up: their states
// must not follow from what was known before.
void endDownload(int board);

// Fetches the board's data points before the reset: tests may have run without the program, and their points
// would be lost.
void resetForDownload(int board);
// For a board that fell silent in its set-up, and has to begin anew.
void resetWhenInReach(int board);
// Resets a board that answers again, if that is due. Returns whether it was.
bool resetIfDue(int board);

} // namespace engine::link
