#pragma once

#include "platform/result.h"

namespace engine::start {

// A test that an earlier run of the program has left on the channel, with its procedure.
Result<void> takeUpTest(int channel);

} // namespace engine::start
