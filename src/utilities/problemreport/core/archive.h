#pragma once

#include "platform/files/file.h"
#include "platform/time/moment.h"

#include <functional>
#include <variant>
#include <vector>

namespace problemreport {

struct ArchiveEntry {
    QString name;
    platform::DateTime written = 0;
    std::variant<QByteArray, platform::File> content;
};

// Hears how much of an entry is in the archive, from 0 to 1. False stops the writing.
using ArchiveWatch = std::function<bool(const ArchiveEntry &, double done)>;

// A new zip file. A file that grows meanwhile is taken as long as it was at the beginning. False when `watch`
// has stopped it; then, and after a failure, nothing of the archive is left.
Result<bool> writeArchive(const QString &path, const std::vector<ArchiveEntry> &entries,
                          const ArchiveWatch &watch);

} // namespace problemreport
