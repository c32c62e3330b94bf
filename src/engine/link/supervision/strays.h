#pragma once

#include "engine/base/unit.h"
#include "engine/link/vocabulary.h"

namespace engine::link {

Unit &straysUnit();

// Stops what a board runs although nobody means it to: through an outage, or with neither a test, a
// technician nor a client behind it. The stop may have been lost with the last run of the program.
void stopStray(int channel, Mode mode);
// Behind each pass over the channels. The operator hears of all in one message, once a pass finds no more: he
// may have to suspend others at once, and can't while a message is open.
void tellOfStrays();

} // namespace engine::link
