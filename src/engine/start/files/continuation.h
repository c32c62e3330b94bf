#pragma once

#include "platform/result.h"

// Making an archived data file ready for its test to go on. Both may read all of a large file, and keep the
// boards polled meanwhile.
namespace engine::start {

// Makes the file end behind record `number` and its chunks. Cuts nothing when that is below 1, not below the
// last record, or below the first.
Result<void> TruncateDataFileAtRecord(const QString &path, qint32 number);

// Gives the channel the user variables that its data file stored last.
Result<void> WalkDataFileHeaders(int channel);

} // namespace engine::start
