#pragma once

#include <QString>

#include <vector>

namespace platform {

// "channel 5", "channels 5 and 6", "channels 1, 3 and 5 to 8". The numbers ascend.
QString namedByNumber(const QString &noun, const std::vector<qint64> &numbers);

} // namespace platform
