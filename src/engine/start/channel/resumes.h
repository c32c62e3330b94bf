#pragma once

#include "engine/base/unit.h"
#include "engine/link/commands/boardwork.h"
#include "records/channelstate.h"
#include "records/forward.h"

// Resuming many channels: they are all loaded first, and then start together. While a channel is being loaded
// or waits for that, its resume is due: whoever stops all that run stops it too.
namespace engine::start {

Unit &resumesUnit();

// Resumes the channel in the next calls of NewSentStartMsg, unless it is stopped or reset before.
void resumeWithOthers(int channel);
// For a test that its board has got back behind a reset. It goes on as soon as it has its other boards too.
void restartWithOtherBoards(int channel);
bool isResumeDue(int channel);
bool isAnyResumeDue();
bool canAnyResumeGoOn(); // at once, since its board can take it
// Goes on with them; false when there are none whose boards can take them.
bool resumeNextChannels();

bool isInterrupted(records::ChannelState state);

// The two halves of a resume. The first tells the operator why it failed.
link::BoardWork reloadStopped(int channel);
bool reloadAtOnce(int channel); // false also when the channel was stopped or reset meanwhile
void goOn(int channel, const records::VBchInfoType &stopped);

} // namespace engine::start
