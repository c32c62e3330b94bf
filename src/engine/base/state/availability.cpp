#include "engine/base/state/availability.h"

#include "engine/base/state/shared.h"
#include "records/position.h"

namespace engine::base {

records::ChannelState stateOf(int channel)
{
    return shared().positions[channel].Stat;
}

bool isAvailable(int channel)
{
    return stateOf(channel) == records::ChannelState::Available;
}

} // namespace engine::base
