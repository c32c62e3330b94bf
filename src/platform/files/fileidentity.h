#pragma once

#include <QString>

#include <optional>

namespace platform {

// Which file it is, under whatever name. Once it is deleted, a new one can get the same.
struct FileIdentity {
    quint64 device = 0;
    quint64 inode = 0;
    bool operator==(const FileIdentity &) const = default;
};

std::optional<FileIdentity> identityOf(const QString &path);

} // namespace platform
