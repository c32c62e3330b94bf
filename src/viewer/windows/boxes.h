#pragma once

#include "platform/messages.h"

// Message boxes with an OK button, for which the caller waits.
namespace viewer {

using platform::inform;
using platform::orComplain;
using platform::tell;

} // namespace viewer
