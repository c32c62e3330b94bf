#pragma once

#include "platform/result.h"

#include <vector>

// Several files of one folder that only make sense together, such as those that count by channel.
namespace formats {

struct NewContent {
    QString name;
    QByteArray bytes;
};

// All of them get their content, or none does. A power cut in between is made good by finishReplacing().
Result<void> replaceTogether(const QString &folder, const std::vector<NewContent> &files);

// For whoever reads such files, before the first one. Does nothing where nothing was cut short.
Result<void> finishReplacing(const QString &folder);

} // namespace formats
