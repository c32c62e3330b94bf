/*
 * Counts the records of an event log into bars, by channel, by code or by time, and words the axis
 * and the bars of the counts by time. Each count is one pass over the log that leaves out records
 * outside the period. For time, placeOf() turns a record's time into the place of its bar,
 * lengthOf() says how many places there are, and axisTitle() and barText() turn places back into
 * words, so all of them must agree on each Sorting. suspensionsOf() sorts one kind of event by its
 * duration instead.
 */
#include "utilities/sysevents/core/statistics.h"

#include "events/eventtext.h"
#include "formats/rangelist.h"
#include "platform/time/datetime.h"

#include <QLocale>

namespace sysevents {
namespace {

using records::TSysEventStruct;

constexpr int mostPlaces = 2048; // of channels and codes
constexpr qint64 msPerDay = 86'400'000, msPerHour = 3'600'000, msPerMinute = 60'000;
// The mean month of 365.25 / 12 days, 2,629,800,000 ms. Bars by month are thus all equally long
// and needn't begin with a calendar month.
constexpr qint64 msPerMonth = qint64(30.4375 * msPerDay);

// Records without a channel are tested as the last that there can be.
bool holdsChannel(const EventLog &log, const QString &range, const TSysEventStruct &record)
{
    return formats::rangeHolds(range.toLatin1(),
                               int(events::shownChannel(record, log.channelNumberOffset())));
}

qint64 unitOf(Sorting sorting) // 0: it goes by the calendar
{
    switch (sorting) {
    case Sorting::Month:
        return msPerMonth;
    case Sorting::Week:
        return 7 * msPerDay;
    case Sorting::Day:
        return msPerDay;
    case Sorting::Hour:
        return msPerHour;
    case Sorting::Minute:
        return msPerMinute;
    default:
        // A unit of 0 must not reach unitsBetween(), which divides by it. placeOf() and lengthOf()
        // therefore handle the calendar sortings themselves, and a new one needs a case in both.
        return 0;
    }
}

qint64 unitsBetween(platform::DateTime start, platform::DateTime end, qint64 unit)
{
    // Times are fractions of a day, so the difference is rounded to whole milliseconds before the
    // division; otherwise a record exactly one hour on could fall just short and land in the bar
    // before. A quarter of a day by hours is 21,600,000 / 3,600,000 = 6. The sign is lost, so
    // callers filter by the period first.
    return qint64(std::abs(end - start) * msPerDay + 0.5) / unit;
}

qint64 placeOf(Sorting sorting, platform::DateTime start, platform::DateTime time)
{
    switch (sorting) {
    case Sorting::MonthOfTheYear:
        return platform::dateOf(time).month();
    case Sorting::DayOfTheWeek:
        return platform::dateOf(time).dayOfWeek();
    case Sorting::HourOfTheDay:
        return platform::timeOf(time).hour();
    case Sorting::MinuteOfTheHour:
        return platform::timeOf(time).minute();
    default:
        return unitsBetween(start, time, unitOf(sorting));
    }
}

qint64 lengthOf(Sorting sorting, Period period)
{
    switch (sorting) {
    case Sorting::MonthOfTheYear:
        // Months run from 1 to 12 and weekdays from 1 to 7, and both are used as places directly.
        // Place 0 stays empty, which makes 13 and 8 places.
        return 13;
    case Sorting::DayOfTheWeek:
        return 8;
    case Sorting::HourOfTheDay:
        return 24;
    case Sorting::MinuteOfTheHour:
        return 60;
    default:
        // One more than the full units, because the end has a place too: a period of exactly 24
        // hours has the places 0 to 24, which are 25.
        return unitsBetween(period.start, period.end, unitOf(sorting)) + 1;
    }
}

QString dateText(QStringView format, const QDateTime &moment)
{
    return QLocale().toString(moment, format);
}

// As UTC: the bars are counted on a clock that is never set to summer time.
QDateTime momentOf(platform::DateTime time)
{
    return {platform::dateOf(time), platform::timeOf(time), Qt::UTC};
}

} // namespace

Bars countByChannel(const EventLog &log, Period period, const EventRanges &wanted)
{
    const QByteArray types = wanted.types.toLatin1(), codes = wanted.codes.toLatin1();
    Bars bars;
    for (const TSysEventStruct &record : log.records()) {
        // The limit applies to the stored channel index, while the bar is filed under the channel
        // number as shown, with the offset of the tester.
        if (record.Info.Chan < mostPlaces - 1 && period.holds(record.TimeStamp)
            && holdsChannel(log, wanted.channels, record) && formats::rangeHolds(types, record.SysEventType)
            && formats::rangeHolds(codes, record.SysEventID))
            bars.count(events::shownChannel(record, log.channelNumberOffset()));
    }
    // The axis begins at the tester's offset, or at a smaller channel if one was counted. Without
    // the check, begin() would be read from an empty container.
    if (!bars.counts.empty())
        bars.first = std::min(log.channelNumberOffset(), bars.counts.begin()->first);
    return bars;
}

Bars countByCode(const EventLog &log, Period period, const EventRanges &wanted, std::optional<int> type)
{
    const QByteArray codes = wanted.codes.toLatin1();
    Bars bars;
    for (const TSysEventStruct &record : log.records()) {
        // Without a type the comparison is false for every record, so nothing is counted. The
        // bounds keep the places within 0 to 2047.
        if (type == record.SysEventType && record.SysEventID >= 0 && record.SysEventID < mostPlaces
            && period.holds(record.TimeStamp) && holdsChannel(log, wanted.channels, record)
            && formats::rangeHolds(codes, record.SysEventID))
            bars.count(record.SysEventID);
    }
    if (!bars.counts.empty())
        bars.first = bars.counts.begin()->first; // most types have no small codes
    return bars;
}

QStringList sortingNames()
{
    return {"Month",  "Month of the year", "Week", "Day", "Day of the week", "Hour", "Hour of the day",
            "Minute", "Minute of the hour"};
}

Bars countByTime(const EventLog &log, Period period, const TimeQuestion &question)
{
    constexpr int programType = 1, programStarted = 27, shutDownComplete = 29;
    const QByteArray codes = question.wanted.codes.toLatin1();
    Bars bars;
    bars.length = lengthOf(question.sorting, period);
    // Empty until the first record has passed: what came before that one is unknown, so a start
    // there is not counted as a crash.
    std::optional<int> codeBefore;
    for (const TSysEventStruct &record : log.records()) {
        // A crash is a program start that doesn't directly follow a completed shutdown: codes 29,
        // 27 count nothing, 5, 27 count one. The type and codes asked for play no part then, but
        // the period and channels still do.
        const bool isWanted =
            question.wantsCrashes
                ? record.SysEventType == programType && record.SysEventID == programStarted && codeBefore
                      && *codeBefore != shutDownComplete
                : question.type == record.SysEventType && formats::rangeHolds(codes, record.SysEventID);
        // Set for every record, before the period and channels are tested, so that a start is
        // compared with its real predecessor in the log.
        codeBefore = record.SysEventID;
        if (isWanted && period.holds(record.TimeStamp) && holdsChannel(log, question.wanted.channels, record))
            bars.count(placeOf(question.sorting, period.start, record.TimeStamp));
    }
    return bars;
}

QString axisTitle(Sorting sorting, platform::DateTime start)
{
    const auto since = [&](const char *units, QStringView format) {
        return QString("%1 since  %2").arg(units, dateText(format, momentOf(start)));
    };
    // Without a default the compiler can warn when a Sorting has no case here; the return below
    // serves values outside the enum.
    switch (sorting) {
    case Sorting::Month:
        return since("Months", u"MMMM - yyyy");
    case Sorting::MonthOfTheYear:
        return "Month of the year";
    case Sorting::Week:
        return since("Weeks", u"MMMM dd - yyyy");
    case Sorting::Day:
        return since("Days", u"MMMM dd - yyyy");
    case Sorting::DayOfTheWeek:
        return "Day of the week. (Day 1 = Monday)";
    case Sorting::Hour:
        return since("Hours", u"hh:mm dddd MMMM dd - yyyy");
    case Sorting::HourOfTheDay:
        return "Hour of the day";
    case Sorting::Minute:
        return since("Minutes", u"hh:mm:ss dddd MMMM dd - yyyy");
    case Sorting::MinuteOfTheHour:
        return "Minutes of the hour";
    }
    return {};
}

QString barText(Sorting sorting, platform::DateTime start, qint64 place, qint64 count)
{
    // The places of the running sortings are added to this start, while those of the calendar ones
    // are named without it.
    const QDateTime first = momentOf(start);
    const auto events = [&](const QString &when) { return QString("%1 events %2").arg(count).arg(when); };
    switch (sorting) {
    case Sorting::Month:
        return events("in " + dateText(u"MMMM - yyyy", first.addMonths(int(place))));
    case Sorting::MonthOfTheYear:
        // Place 0 is among the bars though there is no such month, so it needs a text of its own.
        return place < 1 || place > 12 ? "Strange month?"
                                       : events("in " + QLocale().standaloneMonthName(int(place)));
    case Sorting::Week: {
        // Weeks run from the start of the period, not from Monday: with a start on March 3, place
        // 2 is named after March 17, by the week number and month of that day.
        const QDateTime week = first.addDays(7 * place);
        return events(
            QString("in week no %1, %2").arg(week.date().weekNumber()).arg(dateText(u"MMMM - yyyy", week)));
    }
    case Sorting::Day:
        return events("in " + dateText(u"dddd MMMM dd - yyyy", first.addDays(place)));
    case Sorting::DayOfTheWeek:
        // The day's name is taken in English whatever the user's locale, as an English plural is
        // made of it: "on Mondays".
        return place < 1 || place > 7 ? "Strange day?"
                                      : events("on " + QLocale::c().dayName(int(place)) + u's');
    case Sorting::Hour:
        // Place 30 after a start at midnight is 06 on the next day. In UTC no hour is missing or
        // doubled on the way.
        return events("in " + dateText(u"hh dddd MMMM dd - yyyy", first.addMSecs(place * msPerHour)));
    case Sorting::HourOfTheDay:
        return events(QString("at %1 hours").arg(place));
    case Sorting::Minute:
        return events("in " + dateText(u"hh:mm dddd MMMM dd - yyyy", first.addMSecs(place * msPerMinute)));
    case Sorting::MinuteOfTheHour:
        return events(QString("at minute %1").arg(place));
    }
    return {};
}

Suspensions suspensionsOf(const EventLog &log, Period period)
{
    constexpr int executionSuspended = 69, longOne = 10;
    Suspensions found;
    for (const TSysEventStruct &record : log.records()) {
        if (record.SysEventType != 0 || record.SysEventID != executionSuspended
            || !period.holds(record.TimeStamp))
            continue;
        // A negative duration counts as 0, so the place below can't be negative.
        const qint32 duration = std::max(record.Info.Params[0], 0);
        // Each bar spans ten units of duration: 0 to 9 go to place 0, and 25 goes to place 2.
        found.bars.count(duration / longOne);
        ++found.TotNum;
        // 0 means that none has been found yet. As the records run from the oldest on, the first
        // hit is the earliest.
        if (duration >= longOne && found.FirstEvent10 == 0)
            found.FirstEvent10 = record.TimeStamp;
        // Of equally long ones the earliest is kept. If every duration is 0, the time of the
        // longest is never set.
        if (duration > found.LongestEvent) {
            found.LongestEvent = duration;
            found.TimeOfLongest = record.TimeStamp;
        }
    }
    ++found.bars.length;
    return found;
}

} // namespace sysevents
