/*
 * Defines the remote part's log category and reports a remote stop as an operation event of the
 * channel.
 */
#include "engine/remote/events.h"

#include "engine/start/events.h"

namespace engine::remote {

Q_LOGGING_CATEGORY(lcRemote, "trevik.engine.remote")

void reportStop(int channel)
{
    constexpr int suspended = 2;
    start::reportChannelEvent(channel, {.SysEventType = base::EventType::Operation, .SysEventID = suspended});
}

} // namespace engine::remote
