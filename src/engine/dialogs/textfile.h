#pragma once

#include "platform/result.h"

#include <QStringList>

namespace engine::dialogs {

// The lines of a small file that people may have edited. Fails on one that is no such text, so that it is
// neither believed nor written back.
Result<QStringList> readSmallTextFile(const QString &path);

} // namespace engine::dialogs
