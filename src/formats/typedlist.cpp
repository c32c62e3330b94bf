#include "formats/typedlist.h"

#include "platform/texts/regions.h"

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

bool rises(const QString &item)
{
    static const QRegularExpression digits("[0-9]+");
    std::vector<qint64> numbers;
    for (const QRegularExpressionMatch &number : digits.globalMatch(item))
        numbers.push_back(number.captured().toLongLong());
    return std::ranges::adjacent_find(numbers, std::greater_equal()) == numbers.end();
}

// "12,480-13,020" and "1-12,480", but not "1-100,200-300" or "5,100-200", which make no range that way.
// Cycles that rise from one number to the next are a list: "1-10,100,200".
bool hasRangeWithThousands(const QString &list, Listed listed)
{
    static const QRegularExpression separator("(?<=[0-9])(?<![0-9]{4}),(?=[0-9]{3}(?![0-9]))"),
        range("^[^0-9-]*([0-9']+)[^0-9'-]*-+[^0-9'-]*([0-9']+)[^0-9-]*$");
    return std::ranges::any_of(QString(list).replace(separator, "'").split(u','), [=](const QString &item) {
        const QRegularExpressionMatch ends = range.match(item);
        const auto numberAt = [&](int end) { return ends.captured(end).remove(u'\'').toLongLong(); };
        return item.contains(u'\'') && ends.hasMatch() && numberAt(1) < numberAt(2)
               && !(listed == Listed::Cycles && rises(item));
    });
}

// "100*" is an item of its own, also behind "1-200,".
QString withoutSteps(QString list)
{
    static const QRegularExpression step("([0-9]*)\\*");
    return list.replace(step, " \\1,");
}

} // namespace

Result<void> checkTypedList(const QString &list, Listed listed)
{
    const QString read = listed == Listed::Cycles ? withoutSteps(list) : list;
    const bool hasOtherDigits = platform::withLatinDigits(list) != list; // which the readers drop
    if (hasOtherDigits || joinsNumbers(read) || namesAllAndSome(read) || hasBackwardRange(read)
        || hasRangeOfThree(read) || (listed != Listed::Channels && hasRangeWithThousands(read, listed)))
        return failure(QString("\"%1\" is not clear. Put a comma and a blank between two numbers, or \"-\" "
                               "between the first and the last of a range, such as 1-4, 9. Write 1000, not "
                               "1,000.")
                           .arg(list));
    return {};
}

} // namespace formats
