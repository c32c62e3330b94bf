#pragma once

#include "records/forward.h"

namespace engine::link {

struct ReadingParts {
    bool smartBattery = false;
    bool auxiliary = false;
    bool measurements = false; // and the scales
};

// A channel in engineering units, for user expressions and libraries. Parts not asked for stay as they are.
void GetExpressionVariable(int channel, const records::VBchInfoType &status,
                           records::ChannelReadings &readings, ReadingParts parts,
                           records::ChannelScales *scales = nullptr);

} // namespace engine::link
