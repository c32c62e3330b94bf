#pragma once

#include "engine/exec/expressions/channelitems.h"
#include "engine/exec/supervision/pass.h"

namespace engine::exec {

// What a running step gets from the PC: set points from a formula, a user library or its battery, limits from
// CAN, the end of a cell balance. At most every 400 ms of test time, unless `hasFreshSmbData`.
void runStepFunction(Pass &pass, ChannelItems &items, bool hasFreshSmbData);

} // namespace engine::exec
