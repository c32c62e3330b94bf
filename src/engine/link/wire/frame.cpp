#include "engine/link/wire/frame.h"

#include "engine/base/state/shared.h"
#include "records/boardmessage.h"
#include "records/channel.h"
#include "records/system.h"

namespace engine::link {
namespace {

Place placeOf(int channel)
{
    const records::TVBExtParam &ext = base::shared().extParams[channel];
    return {base::settings().SystemType, ext.BrdNr, ext.BrdPos};
}

} // namespace

MsgType channelRequest(int channel, ChannelCommand command)
{
    return boards::channelRequest(placeOf(channel), command);
}

bool isCommandTo(int channel, ChannelCommand command, const MsgType &message)
{
    return boards::isCommandTo(placeOf(channel), command, message);
}

bool hasWideBoards()
{
    return boards::hasWideBoards(base::settings().SystemType);
}

} // namespace engine::link
