#pragma once

#include <QString>

#include <vector>

namespace platform {

// "3, 7, 9 to 12". The numbers ascend.
QString listOfNumbers(const std::vector<qint64> &numbers);
// "channel 5", "channels 5 and 6", "channels 1, 3 and 5 to 8".
QString namedByNumber(const QString &noun, const std::vector<qint64> &numbers);

} // namespace platform
