#pragma once

#include "frontend/startup/state/state.h"
#include "records/channelstate.h"
#include "records/numbers.h"
#include "records/vocabulary.h"

// The names and colours of the channel states, and the cells of the status grid that are made of them.
namespace frontend {

inline constexpr int allChannels = -1;

struct StateLook {
    QString name; // nine characters
    records::Color textColor = 0;
    records::Color backColor = 0;
};

// Blank and black for a value that is no state.
const StateLook &stateLook(ChannelState state);
// The ground of an active channel; black for a mode without a colour.
records::Color modeColor(records::Mode mode);

// Behind the state's name: the star of a smart battery, and the place in the analyzer's queue with its
// colours.
void addStateMarks(ChannelCell &cell, int channel);

// Brings the cell of a channel, or of allChannels, up to date and tells the main window what has changed.
void UpdateMsGrd(int channel);
void SetActiveColors(int channel, int modeCode);

// Shows the state and stores it.
void changeState(int channel, ChannelState next);

} // namespace frontend
