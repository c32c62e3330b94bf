#pragma once

#include "engine/base/unit.h"
#include "engine/link/vocabulary.h"
#include "records/forward.h"
#include "records/vocabulary.h"

#include <functional>

// A channel's Stat follows the mode that its board reports. The export UpdateStat, which comes every
// 200 ms, runs this for all channels.
namespace engine::link {

Unit &channelStateUnit();

// Whether what follows the end of its last procedure has been done or begun. The board goes on telling of
// that end until the next start.
bool isEndDealtWith(const records::VBPositionData &position);
void setEndDealtWith(records::VBPositionData &position, bool isDealtWith);

void beginPassOverChannels();
// Makes Stat follow the mode, and does what the board waits for: subroutines, the next line of a regime, the
// hand-over to an analyzer.
void UpdateChannelState(int modeCode, int RF2, int channel);

// `step` counts from 0.
bool IsFRAStep(int channel, int step);

// Polls the channel's board, and the others when they are due, until the channel's mode is as wanted; false
// after 100 polls or more. `caller` is that of PollTester.
bool pollUntil(int channel, int caller, const std::function<bool(Mode)> &isWanted);

} // namespace engine::link
