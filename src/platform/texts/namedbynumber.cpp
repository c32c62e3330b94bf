#include "platform/texts/namedbynumber.h"

#include <QStringList>

namespace platform {
namespace {

QStringList partsOf(const std::vector<qint64> &numbers)
{
    constexpr int shortestRange = 3;
    QStringList parts;
    for (auto from = numbers.begin(); from != numbers.end();) {
        auto end = std::next(from);
        while (end != numbers.end() && *end == *std::prev(end) + 1)
            ++end;
        if (end - from < shortestRange) {
            parts << QString::number(*from++);
        } else {
            parts << QString("%1 to %2").arg(*from).arg(*std::prev(end));
            from = end;
        }
    }
    return parts;
}

} // namespace

QString listOfNumbers(const std::vector<qint64> &numbers)
{
    return partsOf(numbers).join(", ");
}

QString namedByNumber(const QString &noun, const std::vector<qint64> &numbers)
{
    QStringList parts = partsOf(numbers);
    const QString last = parts.isEmpty() ? QString() : parts.takeLast();
    return noun + (numbers.size() == 1 ? " " : "s ") + parts.join(", ") + (parts.isEmpty() ? "" : " and ")
           + last;
}

} // namespace platform
