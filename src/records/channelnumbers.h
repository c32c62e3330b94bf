#pragma once

#include <QtGlobal>

namespace records {

// Records count channels from 0. People know a channel by the number that the tester's main window shows,
// which has the ChannelNumberOffset of System.ini in it.
constexpr qint64 shownNumber(qint64 channel, qint64 channelNumberOffset)
{
    return channel + channelNumberOffset + 1;
}

// The way back from a number that a person typed. The tester may lack that channel.
constexpr qint64 channelOfShown(qint64 number, qint64 channelNumberOffset)
{
    return number - shownNumber(0, channelNumberOffset);
}

} // namespace records
