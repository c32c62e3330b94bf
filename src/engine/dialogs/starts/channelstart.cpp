#include "engine/dialogs/starts/channelstart.h"

#include "engine/base/state/shared.h"
#include "engine/link/supervision/channelstate.h"

namespace engine::dialogs {

using enum records::ChannelState;

void deselectChannels()
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (base::shared().positions[channel].Stat == Selected)
            link::publishState(channel, Available);
    }
}

void startOneChannel(int channel, const StartRequest &request)
{
    deselectChannels();
    if (base::shared().positions[channel].Stat == Available)
        link::publishState(channel, Selected);
    start::StartTestOnChannels(request);
    deselectChannels();
    link::publish(channel);
}

} // namespace engine::dialogs
