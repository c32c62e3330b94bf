#pragma once

#include "platform/result.h"

// RUdode5.ini, the serial port settings of the chambers. The front end only sees to it that the file exists.
namespace frontend {

// Takes over a file that an older version has left in C:\Windows.
Result<void> MigratePBcommFile();
// Leaves an existing file alone.
Result<void> CreatePBcommDefaults();

} // namespace frontend
