#pragma once

#include "engine/base/state/shared.h"

namespace engine::base {

inline records::ChannelState stateOf(int channel)
{
    return shared().positions[channel].Stat;
}

// It has no test, not even a selected or a finished one, and could take one.
inline bool isAvailable(int channel)
{
    return stateOf(channel) == records::ChannelState::Available;
}

} // namespace engine::base
