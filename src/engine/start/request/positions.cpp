#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/start/events.h"

namespace engine::start {

extern "C" void SetPosStatusDLL(qint32 channel)
{
    using records::ChannelState;
    base::guarded(Place::SetPosStatusDLL, [&] {
        if (!base::shared().positions.has(channel))
            return;
        // These states pass with their cause; the stored one is what the channel returns to.
        const ChannelState state = base::shared().positions[channel].Stat;
        if (state <= ChannelState::NotApplicable && state != ChannelState::NoController)
            StorePosXX(channel);
    });
}

} // namespace engine::start
