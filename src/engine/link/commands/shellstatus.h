#pragma once

#include "records/status.h"

// A channel's status as the formation shell sees it in the shared block, where it outlasts the tester
// program.
namespace engine::link {

// All zeros when the front end has no block open.
records::chInfoType sharedChannelStatus(int channel);
void publishChannelStatus(int channel, const records::chInfoType &status);

} // namespace engine::link
