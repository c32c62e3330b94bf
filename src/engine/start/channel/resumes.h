#pragma once

#include "engine/base/unit.h"
#include "engine/start/board/boardwork.h"
#include "records/position.h"
#include "records/status.h"

// Resuming many channels: they are all loaded first, and then start together.
namespace engine::start {

Unit &resumesUnit();

// In the next calls of NewSentStartMsg, unless the channel is stopped or reset before.
void resumeWithOthers(int channel);
bool isResumeDue(int channel);
// Goes on with them; false when there are none.
bool resumeNextChannels();

bool isInterrupted(records::ChannelState state);
// Whether the channel was neither stopped nor reset since so many wishes that it stands.
bool isStillWanted(int channel, int wishesToStand);

// The two halves of a resume. The first tells the operator why it failed.
BoardWork reloadStopped(int channel);
void goOn(int channel, const records::VBchInfoType &stopped);

} // namespace engine::start
