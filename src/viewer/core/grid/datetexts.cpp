/*
 * Writes a moment as date and time, either in a fixed form with milliseconds or in the form that
 * the platform's text functions give. Only the second way uses the caches: the text of the last
 * day, and one text for each second of a day, filled as they are needed.
 */
#include "viewer/core/grid/datetexts.h"

#include "platform/time/datetime.h"
#include "platform/time/localdates.h"

namespace viewer {
namespace {

constexpr double largestMoment = 1e300;
constexpr int secondsPerDay = 86'400, msPerSecond = 1000, halfDay = 12;

void appendWithMilliseconds(QString &text, QDate day, QTime time)
{
    int year = 0, month = 0, dayOfMonth = 0;
    day.getDate(&year, &month, &dayOfMonth);
    char written[sizeof "31/12/9999 12:59:59.999 PM"];
    const int length = qsnprintf(written, sizeof written, "%d/%d/%04d %d:%02d:%02d.%03d %s", dayOfMonth,
                                 month, year, (time.hour() + halfDay - 1) % halfDay + 1, time.minute(),
                                 time.second(), time.msec(), time.hour() < halfDay ? "AM" : "PM");
    text += QLatin1String(written, length);
}

} // namespace

void DateTexts::append(QString &text, platform::DateTime moment, bool withMilliseconds)
{
    if (moment < 0 || moment > largestMoment)
        moment = 0;
    const QDate day = platform::dateOf(moment);
    const QTime time = platform::timeOf(moment);
    if (!day.isValid()) {
        text += u"n/a";
        return;
    }
    if (withMilliseconds)
        return appendWithMilliseconds(text, day, time);

    // The new day is stored while the old one is compared. The first valid day always differs from
    // the initial null date, so its text is made.
    if (std::exchange(m_day, day) != day)
        m_dayText = platform::dateText(day) + u' ';
    // This allocates at the first call and does nothing later. The last millisecond of a day,
    // 86,399,999, leads to index 86,399, the last one.
    m_secondTexts.resize(secondsPerDay);
    QString &second = m_secondTexts[time.msecsSinceStartOfDay() / msPerSecond];
    if (second.isEmpty())
        second = platform::timeText(time);
    text += m_dayText;
    text += second;
}

} // namespace viewer
