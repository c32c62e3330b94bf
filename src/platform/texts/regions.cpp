/*
 * Reads numbers typed in other regions: digits of other scripts become Latin ones, and a comma is
 * judged either by its place in a number or, through CommasOfFile, by the numbers noted before it.
 */
#include "platform/texts/regions.h"

#include "platform/texts/numbers.h"

namespace platform {

QString withLatinDigits(QString text)
{
    for (QChar &each : text) {
        if (each.isDigit())
            each = QChar(u'0' + each.digitValue());
    }
    return text;
}

QString thousandsSeparator()
{
    return localized(".") == u"," ? QString(u'.') : localized(",");
}

bool mayBeThousands(std::string_view number, char separator)
{
    number = number.substr(0, number.find_first_of(" \t")); // a duration may have its unit behind it
    number.remove_prefix(number.starts_with('-') || number.starts_with('+'));
    const std::size_t place = number.find(separator);
    // "12,345" has its separator at 2 and a size of 2 + 4.
    return place >= 1 && place <= 3 && number.size() == place + 4 && number.front() != '0'
           && number.find_first_not_of("0123456789", place + 1) == number.npos;
}

void CommasOfFile::note(std::string_view number)
{
    const bool hasPoint = number.find('.') != number.npos;
    m_hasPoints |= hasPoint;
    m_beginDecimals |= !hasPoint && std::ranges::count(number, ',') == 1 && !mayBeThousands(number);
}

bool CommasOfFile::mayPartThousands() const
{
    // Decimals outweigh points, and the locale decides where neither was noted.
    return !m_beginDecimals && (m_hasPoints || thousandsSeparator() == u",");
}

} // namespace platform
