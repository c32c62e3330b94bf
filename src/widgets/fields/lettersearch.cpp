#include "widgets/fields/lettersearch.h"

namespace widgets {

std::optional<int> rowForLetters(const QStringList &names, const QString &letters,
                                 const std::function<std::optional<int>(QChar letter)> &single)
{
    if (letters.size() > 1) {
        const auto found = std::ranges::find_if(
            names, [&](const QString &name) { return name.startsWith(letters, Qt::CaseInsensitive); });
        if (found != names.end())
            return int(found - names.begin());
    }
    const bool isOneLetter = letters.count(letters.left(1), Qt::CaseInsensitive) == letters.size();
    return isOneLetter && !letters.isEmpty() ? single(letters.back()) : std::nullopt;
}

} // namespace widgets
