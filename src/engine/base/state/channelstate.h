#pragma once

#include "records/channelstate.h"

namespace engine::base {

// Later: with the rest of the position, when that is whole.
enum class Stored { Now, Later };

// Nobody else writes a channel's Stat, neither here nor in the front end. Its row is redrawn.
void publishState(int channel, records::ChannelState state, Stored stored = Stored::Now);

// What was selected becomes available.
void deselectChannels();

// Has the channel's row redrawn and stores its position.
void publishPosition(int channel);

// Not in a state that passes with its cause: what is stored then is what the channel returns to.
void storePosition(int channel);

} // namespace engine::base
