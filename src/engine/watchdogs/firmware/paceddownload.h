#pragma once

#include "engine/base/unit.h"

// A second-generation board on raw Ethernet takes its firmware a block at a time, between the polls.
namespace engine::watchdogs {

Unit &pacedDownloadUnit();

// For the front end's `downloadBoard`, which is freed at the end. Throws when the image can't be read.
bool InitDownload(int board);
// Sends the next block if it is due. False when no download of this kind is running.
bool ProceedDownload();

// A reset of its board has interrupted the channel's test, which is to go on once the board has everything.
bool isResumeDueAfterReset(int channel);
// Every second after a download: resumes one of the tests that the board's reset has interrupted.
void downloadResumeTick();

} // namespace engine::watchdogs
