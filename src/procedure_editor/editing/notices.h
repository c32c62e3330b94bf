#pragma once

#include "platform/messages.h"

// The editor's message boxes. Each waits until it is answered.
namespace editor {

using platform::complain;
using platform::confirmCarefully;
using platform::inform;
using platform::warn;

} // namespace editor
