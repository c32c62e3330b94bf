#pragma once

#include "records/position.h"

// A channel's Stat follows the mode that its board reports. The export UpdateStat runs this for all channels.
namespace engine::link {

void UpdateChannelState(int modeCode, int RF2, int channel);

// Has the channel's row redrawn and stores its position.
void publish(int channel);
// Sets Stat first.
void publishState(int channel, records::ChannelState state);

} // namespace engine::link
