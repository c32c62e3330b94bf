#pragma once

#include "platform/result.h"
#include "records/boardmessage.h"

namespace engine::start {

enum class CalMessageType : records::u8 { Load = 0, ReadBack = 1, ReadMemory = 3 };

records::MsgType calibrationRequest(int channel, CalMessageType type);

// Gives the board the channel's calibration, safe voltages and power limits. Fails unless the board has them.
Result<void> sendSafetyValues(int channel);

} // namespace engine::start
