#pragma once

#include "engine/link/vocabulary.h"

namespace engine::link {

// Stops what a board runs although nobody means it to: through an outage, or with neither a test, a
// technician nor a client behind it. The stop may have been lost with the last run of the program.
void stopStray(int channel, Mode mode);

} // namespace engine::link
