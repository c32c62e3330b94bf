#pragma once

#include "engine/base/state/shared.h"

namespace engine::base {

// As the main window shows it.
inline qint64 shownNumber(int channel)
{
    return qint64(channel) + settings().ChannelNumberOffset + 1;
}

// The way back from a number that a person typed. The tester may lack that channel.
inline qint64 channelOfShown(qint64 number)
{
    return number - shownNumber(0);
}

} // namespace engine::base
