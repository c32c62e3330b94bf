#pragma once

#include "engine/base/state/shared.h"
#include "records/channelnumbers.h"
#include "records/system.h"

namespace engine::base {

// As the main window shows it.
inline qint64 shownNumber(int channel)
{
    return records::shownNumber(channel, settings().ChannelNumberOffset);
}

// The way back from a number that a person typed. The tester may lack that channel.
inline qint64 channelOfShown(qint64 number)
{
    return records::channelOfShown(number, settings().ChannelNumberOffset);
}

} // namespace engine::base
