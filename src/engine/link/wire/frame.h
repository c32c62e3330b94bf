#pragma once

#include "boards/frame.h"

// Requests to the channels of this tester.
namespace engine::link {

using namespace boards;

// As boards::addressChannel.
void BuildChannelMessage(MsgType &message, int channel);
MsgType channelRequest(int channel, ChannelCommand command);
bool isCommandTo(int channel, ChannelCommand command, const MsgType &message);

bool hasWideBoards();

} // namespace engine::link
