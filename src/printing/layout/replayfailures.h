#pragma once

#include "printing/store/commands.h"

namespace printing {

// What the operator is told when a command can't be played; null for the few that have no message.
const char *replayFailureOf(CommandSet code);

} // namespace printing
