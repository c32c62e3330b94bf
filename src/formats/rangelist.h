#pragma once

#include <QByteArray>

namespace formats {

// Whether a list such as "1-4,7" has the value. "all" and an empty list have every one.
bool rangeHolds(QByteArray range, qint32 value);

} // namespace formats
