#pragma once

#include "formation/core/settings.h"
#include "records/channel.h"

#include <vector>

namespace formation {

// How to read a channel's raw counts.
struct ChannelConfig {
    records::ChParm parm{}; // voltage range and full scales
    float ECCmax = 0, ELCmax = 0;
    double timeFactor = 0; // hundredths of a second in a tick of the board's clock
    int systemType = 0;

    double voltageOf(quint16 count) const { return count / 65535.0 * (parm.maxV - parm.minV) + parm.minV; }
    quint16 countOf(double voltage) const; // the nearest one that the channel can report
};

// By channel; entry 0 is unused. A channel that the tester's files lack has zeros.
Result<std::vector<ChannelConfig>> ReadTesterConfig(const TShellSettings &settings);

} // namespace formation
