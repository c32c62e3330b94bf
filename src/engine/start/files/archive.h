#pragma once

#include "platform/result.h"

#include <functional>

namespace engine::start {

// Moves the channel's data file and procedure copy to the archive. No archived data file is overwritten.
// False when a data file stays behind; the failure is logged.
bool ArchiveChannelFiles(int channel);

// Takes a closed data file out of the active folder, or fails.
using DataFileMover = std::function<Result<void>(const QString &path)>;

struct Archiving {
    DataFileMover move; // for whoever keeps the data files elsewhere
    // The archive may lie on another drive, or on a share that hangs.
    bool keepsPolling = true;
};
bool archiveChannelFilesAs(int channel, const Archiving &archiving);
Result<void> archiveDataFiles(int channel, const Archiving &archiving = {});

// The path of `name` in the folder, with "(1)", "(2)" and so on before the extension if it is taken.
QString freePathIn(const QString &folder, const QString &name);

} // namespace engine::start
