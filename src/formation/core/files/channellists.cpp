#include "formation/core/files/channellists.h"

#include "platform/files/files.h"
#include "platform/texts/numbers.h"

namespace formation {

std::vector<int> readChannelList(const QString &path)
{
    std::vector<int> channels;
    for (const QString &line : platform::readLines(path).value_or(QStringList())) {
        if (const auto channel = platform::parseInt(line))
            channels.push_back(*channel);
    }
    return channels;
}

Result<void> storeChannelList(const QString &path, const std::vector<int> &channels)
{
    QStringList lines;
    for (const int channel : channels)
        lines << QString::number(channel);
    return platform::replaceLines(path, lines);
}

} // namespace formation
