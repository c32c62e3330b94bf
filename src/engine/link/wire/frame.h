#pragma once

#include "boards/frame.h"

// Requests to the channels of this tester.
namespace engine::link {

using namespace boards;

MsgType channelRequest(int channel, ChannelCommand command);
bool isCommandTo(int channel, ChannelCommand command, const MsgType &message);

bool hasWideBoards();

} // namespace engine::link
