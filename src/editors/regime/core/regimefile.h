#pragma once

#include "platform/result.h"

#include <QStringList>

#include <optional>

// A regime is a list of procedures that a channel runs one after the other: one file name a line.
namespace regime {

struct Folders {
    QString procedures, regimes;
};
// Nothing without a complete installation.
std::optional<Folders> findFolders();

Result<QStringList> readRegime(const QString &path);
Result<void> writeRegime(const QString &path, const QStringList &procedures);

// With the ending of a regime, in place of any other. An ending begins with a letter.
Result<QString> regimeFileName(const QString &typed);

} // namespace regime
