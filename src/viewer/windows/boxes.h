#pragma once

#include "platform/messages.h"

// Message boxes with an OK button, for which the caller waits.
namespace viewer {

using platform::complainIfFailed;
using platform::inform;
using platform::tell;

} // namespace viewer
