#pragma once

#include <QString>

#include <optional>

namespace printing {

// `format` with the page in place of its "%d", and " of " and the total behind it when there is one.
// Nothing when the format asks for more than one number.
std::optional<QString> pageNumberText(const QString &format, int page, std::optional<int> total);

} // namespace printing
