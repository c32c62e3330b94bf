#pragma once

#include "platform/result.h"

#include <QString>

#include <vector>

namespace platform {

struct ListedFile {
    QString name;
    qint64 size = 0;
    qint64 writtenMs = 0; // since 1970
    bool isReadOnly = false;
};

// In one pass and in no order, without folders and unfinished files. A missing folder holds nothing.
std::vector<ListedFile> listFiles(const QString &folder);

// So that a file isn't read-only any more.
Result<void> makeWritable(const QString &path);

} // namespace platform
