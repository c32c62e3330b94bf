#pragma once

#include "engine/base/unit.h"
#include "platform/files/file.h"

#include <memory>
#include <vector>

// A disk sync can take seconds, so a thread of its own does them, one after another.
// Unloading the unit waits for those that are outstanding.
namespace engine::base {

struct FinishedSync {
    int channel = -1;
    qint64 microseconds = 0;
    Result<void> outcome;
};

Unit &diskSyncUnit();

// The file stays open until its turn has come. `channel` is that of a data file.
void syncLater(std::shared_ptr<const platform::File> file, int channel = -1);

// The syncs of data files that have ended since the last call.
std::vector<FinishedSync> takeFinishedSyncs();

} // namespace engine::base
