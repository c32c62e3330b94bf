#pragma once

#include "records/fields.h"

// Values of a stopped channel's RF2.
namespace engine::start::StopReason {

enum : records::u8 { Paused = 17, Suspended = 192, BoardResetRecorded = 246, BoardReset = 247 };

} // namespace engine::start::StopReason
