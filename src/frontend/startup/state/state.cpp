#include "frontend/startup/state/state.h"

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
    return channel + settings().ChannelNumberOffset + 1;
}

std::optional<int> channelOfShownNumber(qint64 number)
{
    const qint64 first = shownNumber(0);
    if (number < first || number >= first + channelCount())
        return std::nullopt;
    return int(number - first);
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
    return first == positions.end() ? -1 : int(first - positions.begin());
}

} // namespace frontend
