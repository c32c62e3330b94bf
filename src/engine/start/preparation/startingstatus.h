#pragma once

#include "platform/result.h"
#include "records/forward.h"

#include <span>

namespace engine::start {

// The state in which the channel's board takes up `steps`, by the kind of start that its position record
// names. It uses up the start cycle; a return from a call is sent to the board at once.
Result<records::chInfoType> prepareStartingStatus(int channel, std::span<const records::StepParam> steps);

} // namespace engine::start
