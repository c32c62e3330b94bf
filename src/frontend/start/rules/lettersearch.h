#pragma once

#include <QStringList>

#include <algorithm>
#include <optional>

namespace frontend::start {

// Where a typed letter leads in a sorted list: on to the next name that begins with it, else to the first.
inline std::optional<int> rowForLetter(const QStringList &names, int current, QStringView letter)
{
    const auto begins = [&](const QString &name) { return name.startsWith(letter, Qt::CaseInsensitive); };
    if (begins(names.value(current)) && begins(names.value(current + 1)))
        return current + 1;
    const auto first = std::ranges::find_if(names, begins);
    return first == names.end() ? std::nullopt : std::optional(int(first - names.begin()));
}

} // namespace frontend::start
