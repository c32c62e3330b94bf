#pragma once

#include "utilities/sysevents/core/eventlog.h"

#include <QStringList>

namespace sysevents {

struct Period {
    platform::DateTime start = 0, end = 0;

    bool holds(platform::DateTime time) const { return start <= time && time <= end; }
};

// Bars by their place. Those that count nothing are left out, but `length` has them.
struct Bars {
    std::map<qint64, qint64> counts;
    qint64 first = 0; // where the chart begins
    qint64 length = 0;

    void count(qint64 place)
    {
        ++counts[place];
        length = std::max(length, place + 1);
    }
};

// Range texts for channels as the main window counts them, types and codes.
struct EventRanges {
    QString channels, types = "all", codes = "all";
};

// Bar k stands for channel k, as the main window counts them.
Bars countByChannel(const EventLog &log, Period period, const EventRanges &wanted);
// Bar k stands for code k of the type; no type counts nothing.
Bars countByCode(const EventLog &log, Period period, const EventRanges &wanted, std::optional<int> type);

enum class Sorting {
    Month,
    MonthOfTheYear,
    Week,
    Day,
    DayOfTheWeek,
    Hour,
    HourOfTheDay,
    Minute,
    MinuteOfTheHour
};
QStringList sortingNames();

struct TimeQuestion {
    Sorting sorting = Sorting::Day;
    EventRanges wanted;
    std::optional<int> type;
    bool wantsCrashes = false; // in place of type and codes: starts without a clean shut-down before
};
Bars countByTime(const EventLog &log, Period period, const TimeQuestion &question);
QString axisTitle(Sorting sorting, platform::DateTime start);
QString barText(Sorting sorting, platform::DateTime start, qint64 place, qint64 count);

struct Suspensions {
    Bars bars; // by tens of seconds, with an empty one at the end
    int TotNum = 0;
    platform::DateTime FirstEvent10 = 0; // the first of 10 s or more; 0 without one, like the next
    platform::DateTime TimeOfLongest = 0;
    qint32 LongestEvent = 0; // s
};
Suspensions suspensionsOf(const EventLog &log, Period period);

} // namespace sysevents
