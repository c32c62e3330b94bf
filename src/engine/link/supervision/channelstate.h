#pragma once

#include "engine/link/vocabulary.h"
#include "records/position.h"

// A channel's Stat follows the mode that its board reports. The export UpdateStat runs this for all channels.
namespace engine::link {

// Of a position's Spare17: the data file holds the procedure that comes next, and the board may not. Stored,
// so the next run of the program loads the board before it starts the cell.
constexpr quint8 mustLoadFlag = 2;

constexpr bool mustLoad(const records::VBPositionData &position)
{
    return position.Spare17 & mustLoadFlag;
}

// Another bit of it: RegimePos is the line of a regime that comes next, and whose load has not begun. Until
// that line is prepared (smtbat is 0), the rest of the position is that of the line before.
constexpr quint8 lineIsDueFlag = 4;

constexpr bool isLineDue(const records::VBPositionData &position)
{
    return position.Spare17 & lineIsDueFlag;
}

// Also does what the board waits for: subroutines, the next line of a regime, the hand-over to an analyzer.
void UpdateChannelState(int modeCode, int RF2, int channel);

// `step` counts from 0.
bool IsFRAStep(int channel, int step);

// Has the channel's row redrawn and stores its position.
void publish(int channel);
// Sets Stat first.
void publishState(int channel, records::ChannelState state);

// Polls the channel's board, and no other, until the channel's mode is as wanted; false after 100 polls.
// `caller` is that of PollTester.
bool pollUntil(int channel, int caller, bool (*isWanted)(Mode));

} // namespace engine::link
