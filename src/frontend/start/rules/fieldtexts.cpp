/*
 * Reads the numbers and times typed into the dialog and writes them back as text. checkAmount is
 * the strict part: it refuses what isn't wholly a number with its unit. StrToSec and countIn
 * refuse nothing and give some number for any text, so a caller that must notice a typing error
 * has to ask checkAmount as well.
 */
#include "frontend/start/rules/fieldtexts.h"

#include "platform/texts/numbers.h"

#include <QRegularExpression>

namespace frontend::start {
namespace {

constexpr double minute = 60, hour = 60 * minute, day = 24 * hour;

// The longest first.
QStringList spellingsOf(Unit unit)
{
    // adviceFor shows the first spelling to the user, so the order matters beyond the search for
    // an ending.
    switch (unit) {
    case Unit::Count:
        return {};
    case Unit::Ampere:
        return {"Amps", "Amp", "A"};
    case Unit::Volt:
        return {"Volts", "Volt", "V"};
    case Unit::Ohm:
        return {"Ohms", "Ohm", "Ω"};
    case Unit::AmpereHour:
        return {"Ah"};
    case Unit::WattHour:
        return {"Wh"};
    case Unit::Time:
        return {"s"};
    }
    return {};
}

QString adviceFor(Unit unit)
{
    if (unit == Unit::Time)
        return " Enter seconds, or hours:minutes:seconds.";
    // A count has no spellings, and first() must not be called on an empty list.
    return unit == Unit::Count ? "" : " Enter it in " + spellingsOf(unit).first() + u'.';
}

QString withoutBlanks(QString text)
{
    return text.removeIf([](QChar c) { return c.isSpace(); });
}

// A blank elsewhere parts nothing: "0 5" was to be 0.5.
QString withThousandsJoined(const QString &text)
{
    // "12 345.5" becomes "12345.5". "0 5" stays as it is, since the first digit must not be 0, and
    // so does "1 0000", whose group has four digits.
    static const QRegularExpression parted(R"(\A[-+]?[1-9][0-9]{0,2}( [0-9]{3})+(?![0-9]))");
    const QString typed = text.simplified();
    // Without a match the length is 0, and the text is returned whole.
    const qsizetype end = parted.match(typed).capturedLength();
    return typed.first(end).remove(u' ') + typed.sliced(end);
}

QString withoutGroups(QString count)
{
    // "1,000" and "1.000" become "1000", but "1.5" keeps its point, as only groups of three digits
    // count.
    static const QRegularExpression grouped(R"(\A[-+]?[0-9]{1,3}([.,][0-9]{3})+\z)");
    return grouped.match(count).hasMatch() ? count.remove(u',').remove(u'.') : count;
}

} // namespace

QString signedText(int number)
{
    return QString::asprintf("% d", number);
}

QString SecToStr(double seconds)
{
    using platform::formatMask;
    // 3723.5 s gives 1 hour, then 123.5 s gives 2 minutes, and 3.5 s remain. Days aren't split
    // off: 90000 s are 25 hours.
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
    // Takes the parts from the right, so that the last is always seconds: "1:2:3" is 3 + 2 * 60 +
    // 1 * 3600 = 3723.
    for (const double unit : {1.0, minute, hour, day}) {
        if (!parts.isEmpty())
            seconds += numberIn(parts.takeLast()) * unit;
    }
    return seconds;
}

Result<void> checkAmount(const QString &text, Unit unit)
{
    QString typed = withThousandsJoined(text);
    if (typed.isEmpty())
        return {};
    const QStringList units = spellingsOf(unit);
    // Only one unit is cut off. "45 mA" loses its "A", and the "45 m" that is left is refused.
    const auto follows = std::ranges::find_if(
        units, [&](const QString &each) { return typed.endsWith(each, Qt::CaseInsensitive); });
    if (follows != units.end())
        typed.chop(follows->size());
    // Each part of a time must be a number by itself, so "1::3" depends on its empty part too.
    const QStringList numbers = unit == Unit::Time    ? typed.split(u':')
                                : unit == Unit::Count ? QStringList(withoutGroups(typed))
                                                      : QStringList(typed);
    const auto isNumber = [](const QString &each) { return platform::parseDecimal(each).has_value(); };
    if (!std::ranges::all_of(numbers, isNumber))
        return failure('"' + text + "\" is not a valid number." + adviceFor(unit));
    return unit == Unit::Ohm ? platform::checkIsClear(typed, "ohms") : Result<void>();
}

double countIn(const QString &text)
{
    return numberIn(withoutGroups(withoutBlanks(text)));
}

} // namespace frontend::start
