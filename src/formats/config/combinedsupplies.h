#pragma once

#include "platform/result.h"

#include <QStringList>

#include <vector>

namespace formats {

// CombSply.cfg: for each controller board, how many of its channels may form one group. What the file doesn't
// tell, also when it is missing or can't be read, is the system type's default.
std::vector<int> LoadCombinedSupplies(const QString &systemFolder, int systemType, int boards);

// The texts as they were typed, at most 255 characters each.
Result<void> storeCombinedSupplies(const QString &systemFolder, const QStringList &limits);

} // namespace formats
