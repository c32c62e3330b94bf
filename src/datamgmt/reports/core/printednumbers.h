#pragma once

#include "platform/texts/numbers.h"

namespace datamgmt {

// As the report's readers write numbers.
inline QString printedNumber(double value, int decimals)
{
    return platform::localized(platform::formatFixed(value, decimals));
}
inline QString printedNumber(QStringView mask, double value)
{
    return platform::localized(platform::formatMask(mask, value));
}

} // namespace datamgmt
