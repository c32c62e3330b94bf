/*
 * Stamps a system event with the channel and its board number, or -1 when extParams has no entry
 * for the channel, and reports it.
 */
#include "engine/start/events.h"

#include "engine/base/state/shared.h"
#include "records/channel.h"

namespace engine::start {

Q_LOGGING_CATEGORY(lcStart, "trevik.start", QtInfoMsg)

void reportChannelEvent(int channel, base::SysEvent event)
{
    const auto &extParams = base::shared().extParams;
    event.Chan = channel;
    event.Brd = extParams.has(channel) ? extParams[channel].BrdNr : -1;
    base::ReportSysEvent(event);
}

} // namespace engine::start
