#include "frontend/start/rules/fieldtexts.h"

#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace frontend::start {
namespace {

constexpr double minute = 60, hour = 60 * minute, day = 24 * hour;

} // namespace

QString signedText(int number)
{
    return QString::asprintf("% d", number);
}

QString SecToStr(double seconds)
{
    using platform::formatMask;
    const double hours = std::floor(seconds / hour);
    const double minutes = std::floor((seconds - hours * hour) / minute);
    return formatMask(u"00", hours) + u':' + formatMask(u"00", minutes) + u':'
           + formatMask(u"00.000", seconds - hours * hour - minutes * minute);
}

double StrToSec(const QString &text)
{
    constexpr qsizetype maxParts = 5;
    QStringList parts = text.split(u':').mid(0, maxParts);
    double seconds = 0;
    for (const double unit : {1.0, minute, hour, day}) {
        if (!parts.isEmpty())
            seconds += numberIn(parts.takeLast()) * unit;
    }
    return seconds;
}

Result<void> checkLetters(const QString &text)
{
    QStringList lost;
    for (const char32_t letter : text.toUcs4()) {
        const QString character = QString::fromUcs4(&letter, 1);
        if (!platform::fitsAnsi(character))
            lost << character;
    }
    lost.removeDuplicates();
    return lost.isEmpty() ? Result<void>()
                          : failure("The data file has no letters for \"" + lost.join(u' ')
                                    + "\". Write the text without them.");
}

} // namespace frontend::start
