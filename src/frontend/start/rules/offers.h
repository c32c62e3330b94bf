#pragma once

#include <QStringList>

#include <vector>

// What the dialog's lists offer at an opening.
namespace frontend::start {

// The file names of procedures and, where they are in use, of regimes, in alphabetical order. Nothing when
// the folder holds no procedure at all. Any thread may call.
std::optional<QStringList> listProcedures(const QString &folder, const std::optional<QString> &regimeFolder);

// Both count from 1.
std::vector<int> freeChambers();
std::vector<int> freeCanPositions();

QString defaultFileName();
// The setting with which the operator may choose it.
bool hasOwnDefaultFileName();

} // namespace frontend::start
