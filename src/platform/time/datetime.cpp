#include "platform/time/datetime.h"

#include "platform/time/localdates.h"

#include <QLocale>

#include <ctime>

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
    if (!(value > firstDay - 1 && value < lastDay + 1))
        return {};
    const qint64 ms = std::llround(std::abs(value - std::trunc(value)) * msPerDay);
    const qint64 day = qint64(value) + ms / msPerDay;
    if (day > lastDay)
        return {};
    return {QDate::fromJulianDay(julianDayOfZero + day), QTime::fromMSecsSinceStartOfDay(int(ms % msPerDay))};
}

} // namespace

DateTime now()
{
    timespec moment{};
    ::clock_gettime(CLOCK_REALTIME, &moment);
    tm local{};
    ::localtime_r(&moment.tv_sec, &local);
    const qint64 seconds = moment.tv_sec + local.tm_gmtoff + dayOfUnixEpoch * secondsPerDay;
    return double(seconds * 1000 + moment.tv_nsec / 1'000'000) / msPerDay;
}

DateTime encodeDateTime(QDate date, QTime time)
{
    const qint64 day = date.isValid() ? date.toJulianDay() - julianDayOfZero : 0;
    const double fraction = double(time.msecsSinceStartOfDay()) / msPerDay;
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
    // As UTC, where no hour is skipped in spring.
    return date.isValid() ? QLocale::c().toString(QDateTime(date, time, Qt::UTC), format) : QString();
}

QString dateTimeText(DateTime value)
{
    return dateOf(value).isValid() ? dateText(dateOf(value)) + u' ' + timeText(timeOf(value)) : QString();
}

} // namespace platform
