#pragma once

#include "platform/result.h"

namespace formats {

enum class Listed { Channels, Records, Cycles };

// Fails where a list such as "1-4, 9" that somebody types hardly means what its readers take it for: to them
// "1 3" is 13, and "all but 12" everything. Stored lists are read as they stand.
Result<void> checkTypedList(const QString &list, Listed listed = Listed::Channels);

} // namespace formats
