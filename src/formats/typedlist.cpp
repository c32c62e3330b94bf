#include "formats/typedlist.h"

#include <QRegularExpression>

namespace formats {
namespace {

// The readers drop what is no digit, comma or "-".
bool joinsNumbers(const QString &list)
{
    static const QRegularExpression joined("[0-9][^0-9,-]+[0-9]");
    return list.contains(joined);
}

bool namesAllAndSome(const QString &list)
{
    static const QRegularExpression digit("[0-9]");
    return list.contains(u"all", Qt::CaseInsensitive) && list.contains(digit);
}

bool hasBackwardRange(const QString &list)
{
    static const QRegularExpression range("([0-9]+)[^0-9,]*-[^0-9,]*([0-9]+)");
    for (const QRegularExpressionMatch &ends : range.globalMatch(list)) {
        if (ends.captured(1).toLongLong() > ends.captured(2).toLongLong())
            return true;
    }
    return false;
}

// Of "1-4-7" they take "-7" for 0 to 7.
bool hasRangeOfThree(const QString &list)
{
    static const QRegularExpression range("-[^,]*[0-9][^,]*-");
    return list.contains(range);
}

// "12,480-13,020" and "1-12,480", but not "1-100,200-300" or "5,100-200", which make no range that way.
bool hasRangeWithThousands(const QString &list)
{
    static const QRegularExpression separator("(?<=[0-9])(?<![0-9]{4}),(?=[0-9]{3}(?![0-9]))"),
        range("^[^0-9-]*([0-9']+)[^0-9'-]*-+[^0-9'-]*([0-9']+)[^0-9-]*$");
    return std::ranges::any_of(QString(list).replace(separator, "'").split(u','), [](const QString &item) {
        const QRegularExpressionMatch ends = range.match(item);
        const auto numberAt = [&](int end) { return ends.captured(end).remove(u'\'').toLongLong(); };
        return item.contains(u'\'') && ends.hasMatch() && numberAt(1) < numberAt(2);
    });
}

} // namespace

Result<void> checkTypedList(const QString &list, Listed listed)
{
    const QString read = listed == Listed::Cycles ? QString(list).replace(u'*', u',') : list;
    if (joinsNumbers(read) || namesAllAndSome(read) || hasBackwardRange(read) || hasRangeOfThree(read)
        || (listed != Listed::Channels && hasRangeWithThousands(read)))
        return failure(QString("\"%1\" is not clear. Put a comma and a blank between two numbers, or \"-\" "
                               "between the first and the last of a range, such as 1-4, 9. Write 1000, not "
                               "1,000.")
                           .arg(list));
    return {};
}

} // namespace formats
