#pragma once

#include "frontend/start/rules/entries.h"

namespace frontend::start {

// Asks about all that would let the test stand, end early or harm its cell. Whether it is to start
// nevertheless: false behind the first "No". `chamberBefore` is that of an archived test, or 0.
bool confirmTest(const StartEntries &entries, int chamberBefore);

} // namespace frontend::start
