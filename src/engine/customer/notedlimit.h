#pragma once

#include <QString>

namespace engine::customer {

// A number in a step's note may have its unit right behind it, which isn't converted.
inline QString withoutUnit(QString number)
{
    while (!number.isEmpty() && number.back().isLetter())
        number.chop(1);
    return number;
}

} // namespace engine::customer
