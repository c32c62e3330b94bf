#pragma once

#include "platform/messages.h"

// What the setup windows tell and ask.
namespace formation {

using platform::acceptCarefully;
using platform::complain;
using platform::confirmCarefully; // for what reaches running trays or replaces a file
using platform::inform;

} // namespace formation
