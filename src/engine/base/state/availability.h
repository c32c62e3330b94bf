#pragma once

#include "records/channelstate.h"

namespace engine::base {

records::ChannelState stateOf(int channel);

// Whether the channel has no test, not even a selected or a finished one, and could take one.
bool isAvailable(int channel);

} // namespace engine::base
