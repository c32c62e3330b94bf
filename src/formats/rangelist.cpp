#include "formats/rangelist.h"

#include "formats/rangetext.h"

namespace formats {
namespace {

qint32 takeNumber(QByteArrayView &text)
{
    quint32 number = 0;
    for (; !text.isEmpty() && isDigit(text.front()); text = text.sliced(1))
        number = number * 10 + quint32(text.front() - '0');
    return qint32(number);
}

} // namespace

bool rangeHolds(QByteArray range, qint32 value)
{
    if (range.isEmpty() || range.toLower().contains("all"))
        return true;
    range.removeIf([](char each) { return each != ',' && each != '-' && !isDigit(each); });
    for (QByteArrayView rest = range; !rest.isEmpty(); skipAll(rest, ',')) {
        const qint32 first = takeNumber(rest);
        const qint32 last = skipAll(rest, '-') ? takeNumber(rest) : first;
        if (value == first || (value > first && value <= last))
            return true;
    }
    return false;
}

} // namespace formats
