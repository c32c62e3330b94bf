#pragma once

#include "platform/result.h"
#include "records/forward.h"

namespace engine::start {

// For a reset board that can't get its test back: its next status tells of an idle channel. Records the place
// that was last `heard`, from which the resume then goes on, unless the data file has a later one.
Result<void> recordLostPlace(int channel, const records::chInfoType &heard);

} // namespace engine::start
