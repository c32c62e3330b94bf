#pragma once

#include "formats/config/defaults.h"
#include "records/numbers.h"

#include <set>

namespace formats {

// A tester may have got more channels than the first `known` of Ext.cfg, and older versions have stored zeros
// for such. Each lies where it would by default, or behind that if another one lies there: no two may drive
// the same cell.
void placeNewChannels(int systemType, int known, auto &channels)
{
    const int perBoard = positionsPerBoard(systemType);
    std::set<int> taken;
    std::vector<int> newChannels;
    for (int channel = 0; channel < std::ssize(channels); ++channel) {
        const int place = channels[channel].BrdNr * perBoard + channels[channel].BrdPos;
        if (channel >= known || (place == 0 && taken.contains(0)))
            newChannels.push_back(channel);
        else
            taken.insert(place);
    }
    for (const int channel : newChannels) {
        int place = channel;
        while (!taken.insert(place).second)
            ++place;
        channels[channel].BrdNr = records::i16(place / perBoard);
        channels[channel].BrdPos = records::i16(place % perBoard);
    }
}

} // namespace formats
