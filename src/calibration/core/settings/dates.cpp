/*
 * Turns typed dates into QDate by trying strict readings first and looser ones after them.
 * FormatRegDate() and FixShuntCalDate() both begin with the system's short format through
 * shortDate(), then part ways: the first inserts missing separators, the second takes the text
 * apart at slashes or spaces. Text that resists comes back as a note from the one and as a failure
 * from the other.
 */
#include "calibration/core/settings/dates.h"

#include "platform/time/localdates.h"

#include <QLocale>

namespace calibration {
namespace {

constexpr QStringView months[] = {u"January",   u"February", u"March",    u"April",
                                  u"May",       u"June",     u"July",     u"August",
                                  u"September", u"October",  u"November", u"December"};
constexpr qsizetype shortLength = 3;

// Of "5/9/20" the locale makes a year of the last century.
QDate inThisCentury(QDate date)
{
    // In 2024 a parsed 1920 becomes 2020, but 1974 stays, since it isn't more than 50 years back.
    constexpr int window = 50;
    return date.isValid() && date.year() < QDate::currentDate().year() - window && date.year() >= 1900
                   && date.year() < 2000
               ? date.addYears(100)
               : date;
}

QDate shortDate(const QString &text)
{
    const QLocale locale = QLocale::system();
    const QDate date = locale.toDate(text, platform::shortDateFormat());
    // Two-digit years are a second attempt, so that a full year typed by the operator is taken as
    // it is and not shifted.
    const QString twoDigits = platform::shortDateFormat().replace("yyyy", "yy");
    return date.isValid() ? date : inThisCentury(locale.toDate(text, twoDigits));
}

QDate anyDate(const QString &text)
{
    if (const QDate date = shortDate(text); date.isValid())
        return date;
    // The C locale makes the month names English whatever the system's language is.
    for (const char *format : {"yyyy-MM-dd", "MMM/d/yyyy", "MMMM/d/yyyy", "d MMM yyyy", "d MMMM yyyy"}) {
        if (const QDate date = QLocale::c().toDate(text, format); date.isValid())
            return date;
    }
    for (const char *format : {"MMM/d/yy", "MMMM/d/yy"}) {
        if (const QDate date = QLocale::c().toDate(text, format); date.isValid())
            return inThisCentury(date);
    }
    return {};
}

QString inOtherFormat(const QString &text)
{
    return "Date \"" + text + "\" in Calibrate.ini needs to match operating systems's Short Date Format.";
}

// "30Sep2020" as "Sep/30/2020".
QString withSeparators(const QString &text)
{
    // "5Sep20" has one digit of day and, as its third character from the end is a letter, two of
    // year, which gives "Sep/5/20". The text needs at least three characters for these indexes.
    const qsizetype dayLength = !text[0].isDigit() ? 0 : text[1].isDigit() ? 2 : 1;
    const qsizetype yearLength = text[text.size() - 3].isDigit() ? 4 : 2;
    const qsizetype monthLength = text.size() - dayLength - yearLength;
    // For "123" the day takes 2 and the year 4 characters, so the month's length would be -3
    // without the lower bound.
    return text.mid(dayLength, std::max<qsizetype>(monthLength, 0)) + u'/' + text.left(dayLength) + u'/'
           + text.right(yearLength);
}

int monthOf(const QString &word)
{
    // Part of a name is enough, and the first month that contains it wins: "Ma" is March, not May.
    for (int index = 0; index < int(std::size(months)) && !word.isEmpty(); ++index) {
        if (months[index].contains(word, Qt::CaseInsensitive))
            return index + 1;
    }
    return int(std::size(months));
}

QDate dateOf(const QString &year, int month, const QString &day)
{
    // "20" becomes 2020. Text that is no number becomes year 0, which QDate holds for invalid.
    const int typed = year.trimmed().toInt();
    return {typed > 0 && typed < 100 ? typed + 2000 : typed, month, day.trimmed().toInt()};
}

} // namespace

RegDate FormatRegDate(const QString &DateStr, bool Show)
{
    RegDate result{anyDate(DateStr), {}};
    if (!result.date.isValid()) {
        // Separators were already tried by anyDate(), and shorter text would break the indexing in
        // withSeparators().
        if (DateStr.contains(u'-') || DateStr.contains(u'/') || DateStr.size() < shortLength)
            return {{}, inOtherFormat(DateStr)};
        if (!DateStr[0].isDigit())
            result.note = inOtherFormat(DateStr);
        result.date = anyDate(withSeparators(DateStr));
        if (!result.date.isValid())
            return {{}, inOtherFormat(DateStr)};
    }
    if (Show) {
        result.note +=
            (result.note.isEmpty() ? "" : "\n") + DateStr + " --> " + platform::dateText(result.date);
    }
    return result;
}

Result<QDate> FixShuntCalDate(const QString &DateStr)
{
    if (const QDate date = shortDate(DateStr); date.isValid())
        return date;
    QString text = DateStr;
    // The slashes stay in the text even if this attempt fails, so the split below sees them.
    if (text.contains(u'-')) {
        text.replace(u'-', u'/');
        if (const QDate date = shortDate(text); date.isValid())
            return date;
    }
    if (const qsizetype dot = text.indexOf(u'.'); dot >= 0)
        text.remove(dot, 1);

    QDate date;
    if (const QStringList parts = text.split(u'/'); parts.size() == 3) {
        const QString format = platform::shortDateFormat();
        // A first part of four characters is the year, as in "2020/9/30". Otherwise the year is
        // last, and the system's format decides whether month or day leads.
        const int year = parts[0].size() == 4 ? 0 : 2;
        const int month = year > 0 && format.indexOf(u'M') < format.indexOf(u'd') ? 0 : 1;
        // The three indexes add up to 3, so the day is what remains: year 2 and month 0 leave part
        // 1.
        date = dateOf(parts[year], parts[month].toInt(), parts[3 - year - month]);
    } else {
        // Takes "Sep 30, 2020" as well as "30 Sep 2020": if the second word is a number it is the
        // day, and the first names the month.
        const QString first = text.section(u' ', 0, 0).trimmed();
        const QString second = text.section(u' ', 1, 1).remove(u',');
        const bool dayIsSecond = second.toInt() > 0;
        date = dateOf(text.section(u' ', 2), monthOf(dayIsSecond ? first : second),
                      dayIsSecond ? second : first);
    }
    if (!date.isValid())
        return failure("Please reformat shunt calibration due dates using spaces or /slashes.");
    return date;
}

std::optional<QString> AbbreviateMonthName(QStringView name)
{
    // The full English name has to match, capitals included.
    const auto *found = std::ranges::find(months, name);
    if (found == std::end(months))
        return std::nullopt;
    return found->left(shortLength).toString();
}

} // namespace calibration
