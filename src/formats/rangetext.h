#pragma once

#include <QByteArrayView>

// What the readers of lists like "1,3-5" share.
namespace formats {

constexpr bool isDigit(char character)
{
    return character >= '0' && character <= '9';
}

// Whether `text` began with that character.
inline bool skipAll(QByteArrayView &text, char character)
{
    const bool found = text.startsWith(character);
    while (text.startsWith(character))
        text = text.sliced(1);
    return found;
}

} // namespace formats
