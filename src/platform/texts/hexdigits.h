#pragma once

#include <QString>

#include <concepts>

namespace platform {

// In capitals and without a prefix, filled up with zeros to `width` digits and never cut.
QString hexDigits(std::integral auto value, int width)
{
    return QString::number(value, 16).toUpper().rightJustified(width, u'0');
}

} // namespace platform
