#pragma once

#include "engine/base/unit.h"
#include "platform/result.h"

// An archived test that is to go on. Until it runs, its file stays in the archive as it was, and the channel
// has a copy.
namespace engine::start {

Unit &fetchedTestsUnit();

// Copies it under `name`, up to record `lastRecord` as TruncateDataFileAtRecord has it.
Result<void> fetchFromArchive(int channel, const QString &archived, const QString &name, qint32 lastRecord);

// The channel's test runs, or has run: the copy takes the place of the archived file.
void leaveArchive(int channel);

// The channel's test is to be put away. If it never ran, nothing is left of the copy.
void dropUnstartedCopy(int channel);

} // namespace engine::start
