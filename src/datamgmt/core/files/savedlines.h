#pragma once

#include "platform/result.h"

#include <QStringList>

namespace datamgmt {

// In the 8-bit code page, or in UTF-8 where it lacks a letter. platform::readLines reads both.
Result<void> saveLines(const QString &path, const QStringList &lines);

} // namespace datamgmt
