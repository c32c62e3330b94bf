/*
 * Holds the one State of the front end, made at the first call of state(), and answers short
 * questions about it: file paths, channel numbers, states, boards and selected channels. Nothing
 * is cached, so each answer follows the arrays as they are at the call.
 */
#include "frontend/startup/state/state.h"

#include "records/channel.h"
#include "records/channelnumbers.h"
#include "records/devices/auxiliary.h"
#include "records/devices/type18chamber.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/status.h"

namespace frontend {

State &state()
{
    static State instance;
    return instance;
}

QString systemFile(QStringView name)
{
    return paths().SysPath + u'\\' + name.toString();
}

int shownNumber(int channel)
{
    return int(records::shownNumber(channel, settings().ChannelNumberOffset));
}

std::optional<int> channelOfShownNumber(qint64 number)
{
    // The range is checked in 64 bits before the cast, so that a huge number can't wrap round to a
    // valid channel.
    const qint64 channel = records::channelOfShown(number, settings().ChannelNumberOffset);
    return channel >= 0 && channel < channelCount() ? std::optional(int(channel)) : std::nullopt;
}

ChannelState stateOf(int channel)
{
    return state().positions[channel].Stat;
}

const records::TVBBrdTypeStruct &boardOf(int channel)
{
    return state().boards[state().extParams[channel].BrdNr];
}

int CountSelected()
{
    return int(std::ranges::count(state().positions, ChannelState::Selected, &records::VBPositionData::Stat));
}

int SelectedChan()
{
    const auto &positions = state().positions;
    const auto first = std::ranges::find(positions, ChannelState::Selected, &records::VBPositionData::Stat);
    // Positions are in channel order, so the distance from the start is the channel.
    return first == positions.end() ? -1 : int(first - positions.begin());
}

} // namespace frontend
