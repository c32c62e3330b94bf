#pragma once

#include "engine/base/state/shared.h"

namespace engine::base {

// It has no test, not even a selected or a finished one, and could take one.
inline bool isAvailable(int channel)
{
    return shared().positions[channel].Stat == records::ChannelState::Available;
}

} // namespace engine::base
