/*
 * Converts between DateTime, a count of days as a double, and dates, times and texts. split() is
 * the way out of the double for dateOf(), timeOf() and formatDateTime(), so they share its range
 * check and rounding; encodeDateTime() is the way in and keeps the same rule for negative days.
 * Formatting tries the quick formatNumbers() first and falls back on QLocale where that gives
 * nothing.
 */
#include "platform/time/datetime.h"

#include "platform/time/localdates.h"

#include <QCalendar>
#include <QLocale>

#include <array>
#include <ctime>
#include <optional>

namespace platform {
namespace {

constexpr qint64 secondsPerDay = 86'400;
constexpr qint64 msPerDay = secondsPerDay * 1000;
constexpr qint64 julianDayOfZero = 2'415'019;
constexpr qint64 dayOfUnixEpoch = 25'569;
constexpr qint64 firstDay = -693'593; // 1 January 1
constexpr qint64 lastDay = 2'958'465; // 31 December 9999

// Before day 0 the fraction still counts from midnight onwards: -1.25 is 06:00 on 29 December 1899.
std::pair<QDate, QTime> split(DateTime value)
{
    // Written as a negation so that NaN fails too. The lower bound is a day further down because
    // the first day runs from -693593 towards -693594.
    if (!(value > firstDay - 1 && value < lastDay + 1))
        return {};
    // A fraction of 0.999999999 rounds to 86,400,000 ms, a whole day: it becomes midnight of the
    // next one, which may lie beyond the last day.
    const qint64 ms = std::llround(std::abs(value - std::trunc(value)) * msPerDay);
    const qint64 day = qint64(value) + ms / msPerDay;
    if (day > lastDay)
        return {};
    return {QDate::fromJulianDay(julianDayOfZero + day), QTime::fromMSecsSinceStartOfDay(int(ms % msPerDay))};
}

void appendNumber(QString &text, int number, qsizetype width)
{
    // Filled from the back. Four places do for a year up to 9999 and for the widths
    // formatNumbers() asks for.
    std::array<QChar, 4> digits;
    qsizetype first = digits.size();
    do {
        digits[--first] = QChar(u'0' + number % 10);
        number /= 10;
    } while (number > 0 || qsizetype(digits.size()) - first < width);
    text.append(digits.data() + first, qsizetype(digits.size()) - first);
}

// What consists of numbers only, many times as fast as a locale. Nothing for names and quoted text.
std::optional<QString> formatNumbers(QStringView format, QDate date, QTime time)
{
    const auto [year, month, day] = QCalendar().partsFromDate(date);
    // AP anywhere in the format turns "h" to twelve hours: for hour 0, (0 + 11) % 12 + 1 is 12,
    // and hour 13 gives 1.
    const bool isHalfDay = format.contains(u"AP");
    QString text;
    text.reserve(format.size());
    // A run of one letter is one field: "yyyy" is taken at once, while "yy" is left to the locale.
    for (qsizetype at = 0, length = 1; at < format.size(); at += length, length = 1) {
        const QChar letter = format[at];
        while (at + length < format.size() && format[at + length] == letter)
            ++length;
        const bool isShort = length <= 2;
        if (letter == u'y' && length == 4)
            appendNumber(text, year, length);
        else if (letter == u'M' && isShort)
            appendNumber(text, month, length);
        else if (letter == u'd' && isShort)
            appendNumber(text, day, length);
        else if ((letter == u'H' || (letter == u'h' && !isHalfDay)) && isShort)
            appendNumber(text, time.hour(), length);
        else if (letter == u'h' && isShort)
            appendNumber(text, (time.hour() + 11) % 12 + 1, length);
        else if (letter == u'm' && isShort)
            appendNumber(text, time.minute(), length);
        else if (letter == u's' && isShort)
            appendNumber(text, time.second(), length);
        else if (letter == u'z' && length == 3)
            appendNumber(text, time.msec(), length);
        else if (letter == u'A' && format.sliced(at).startsWith(u"AP"))
            text += time.hour() < 12 ? u"AM" : u"PM", length = 2;
        else if (letter.isLetter() || letter == u'\'')
            return {};
        else
            text += format.sliced(at, length);
    }
    return text;
}

} // namespace

DateTime now()
{
    timespec moment{};
    ::clock_gettime(CLOCK_REALTIME, &moment);
    tm local{};
    ::localtime_r(&moment.tv_sec, &local);
    // tm_gmtoff is the offset from UTC in seconds, summer time included, and makes this local
    // time.
    const qint64 seconds = moment.tv_sec + local.tm_gmtoff + dayOfUnixEpoch * secondsPerDay;
    return double(seconds * 1000 + moment.tv_nsec / 1'000'000) / msPerDay;
}

DateTime encodeDateTime(QDate date, QTime time)
{
    // An invalid date leaves just the time, on day 0.
    const qint64 day = date.isValid() ? date.toJulianDay() - julianDayOfZero : 0;
    const double fraction = double(time.msecsSinceStartOfDay()) / msPerDay;
    // 06:00 on day -1 becomes -1.25, as split() expects.
    return double(day) + (day < 0 ? -fraction : fraction);
}

DateTime fromQDateTime(const QDateTime &moment)
{
    const QDateTime local = moment.toLocalTime();
    return encodeDateTime(local.date(), local.time());
}

QDate dateOf(DateTime value)
{
    return split(value).first;
}

QTime timeOf(DateTime value)
{
    return split(value).second;
}

QString formatDateTime(QStringView format, DateTime value)
{
    const auto [date, time] = split(value);
    if (!date.isValid())
        return {};
    if (auto text = formatNumbers(format, date, time))
        return *std::move(text);
    return QLocale::c().toString(QDateTime(date, time, Qt::UTC), format); // UTC skips no hour in spring
}

QString dateTimeText(DateTime value)
{
    return dateOf(value).isValid() ? dateText(dateOf(value)) + u' ' + timeText(timeOf(value)) : QString();
}

} // namespace platform
