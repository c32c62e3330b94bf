#pragma once

#include <QString>

#include <vector>

namespace formats {

// CombSply.cfg: for each controller board, how many of its channels may form one group. What the file doesn't
// tell, also when it is missing or can't be read, is the system type's default.
std::vector<int> LoadCombinedSupplies(const QString &systemFolder, int systemType, int boards);

} // namespace formats
