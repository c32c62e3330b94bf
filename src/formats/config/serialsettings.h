#pragma once

#include "platform/result.h"

namespace formats {

// Sees to it that there is a RUdode5.ini, the serial port settings of the chambers: takes over a file that an
// older version has left in C:\Windows, or else writes the defaults. Leaves an existing file alone.
Result<void> CreatePBcommFile(const QString &systemFolder);

} // namespace formats
