#pragma once

#include "platform/result.h"

namespace calibration {

// Of `count` things that are numbered from `first` on, the indices of those in a list such as "1-4,9" or
// "all". Fails where formats::checkTypedList does.
Result<std::vector<int>> listedIn(const QString &list, int first, int count);

} // namespace calibration
