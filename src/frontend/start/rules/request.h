#pragma once

#include "frontend/start/rules/entries.h"
#include "frontend/startup/engine/channelcommands.h"

namespace frontend::start {

// For entries that have passed their checks, which named the procedure.
StartRequest requestFor(const StartEntries &entries, const QString &procedure);

} // namespace frontend::start
