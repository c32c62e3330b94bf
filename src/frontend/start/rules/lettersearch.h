#pragma once

#include "widgets/fields/lettersearch.h"

namespace frontend::start {

// Where typed letters lead in a sorted list. A single one leads on to the next name that begins with it, else
// to the first.
inline std::optional<int> rowForTyped(const QStringList &names, int current, const QString &letters)
{
    return widgets::rowForLetters(names, letters, [&](QChar letter) -> std::optional<int> {
        const auto begins = [&](const QString &name) { return name.startsWith(letter, Qt::CaseInsensitive); };
        if (begins(names.value(current)) && begins(names.value(current + 1)))
            return current + 1;
        const auto first = std::ranges::find_if(names, begins);
        return first == names.end() ? std::nullopt : std::optional(int(first - names.begin()));
    });
}

} // namespace frontend::start
