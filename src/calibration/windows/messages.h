#pragma once

#include "platform/messages.h"

// The usual boxes.
namespace calibration {

using platform::complain;
using platform::confirm;
using platform::inform;
using platform::warn;

} // namespace calibration
