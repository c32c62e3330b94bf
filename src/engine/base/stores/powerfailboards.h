#pragma once

#include "platform/result.h"

namespace engine::base {

// Moves the numbers of the boards that watch the mains from System.ini into the board records, where they
// last, and tells the front end the power-fail board and channel.
Result<void> LoadPowerFailBoards();

} // namespace engine::base
