#include "engine/dialogs/textfile.h"

#include "platform/files/files.h"

namespace engine::dialogs {

Result<QStringList> readSmallTextFile(const QString &path)
{
    constexpr qint64 largestSize = 1 << 20;
    const auto noText = failure(QString("\"%1\" is damaged or not a file of the right kind.").arg(path));
    if (platform::fileSize(path).value_or(0) > largestSize)
        return noText;
    const auto isGarbled = [](const QString &line) {
        return std::ranges::any_of(line, [](QChar c) { return c < u' ' && c != u'\t'; });
    };
    const Result<QStringList> lines = platform::readLines(path);
    if (lines && std::ranges::any_of(*lines, isGarbled))
        return noText;
    return lines;
}

} // namespace engine::dialogs
