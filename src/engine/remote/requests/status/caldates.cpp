/*
 * Collects, for each channel, the newest date of every kind of calibration from two tab-separated
 * logs. GetCalDates reads the logs one after the other and hands each line to enterLine, which
 * drops lines that don't fit and keeps the later of two dates in a plain array of times. Only at
 * the end are these arrays reinterpreted as TCalDates records. MonthFromName serves dateIn, and
 * callers outside as well.
 */
#include "engine/remote/requests/status/caldates.h"

#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "records/remote/message.h"
#include "records/remote/status.h"

namespace engine::remote {
namespace {

using namespace records::remote;
using platform::parseInt;

// The place in a row is the month, and an empty cell has no name to add. Rows are tried from the
// top, so their order matters: "JUIN" also begins with the "JUI" of the last row, which means
// July, but is found as June two rows earlier... in the row that has "JUIN".
constexpr QStringView MonthNames[][12] = {
    {u"JAN", u"FEB", u"MAR", u"APR", u"MAY", u"JUN", u"JUL", u"AUG", u"SEP", u"OCT", u"NOV", u"DEC"},
    {{}, {}, {}, {}, {}, u"JUNE", u"JULY", {}, u"SEPT"},
    {{}, {}, u"MRZ", {}, u"MAI", {}, {}, {}, {}, u"OKT", {}, u"DEZ"},
    {u"ENO", u"FBRO", u"MZO", u"AB", {}, {}, {}, u"AGTO", u"SBRE", u"OBRE", u"NBRE", u"DBRE"},
    {{}, {}, u"MRT", {}, u"MEI", {}, {}, {}, {}, u"OKT"},
    {u"JANV", u"FÉV", u"MARS", u"AVR", u"MAI", u"JUIN", u"JUIL", u"AOÛ", u"SEPT", {}, {}, u"DÉC"},
    {{}, u"FÉVR", {}, {}, {}, {}, u"JUI", u"AOÛT"},
    {{}, {}, {}, {}, u"MAJ", {}, {}, {}, u"AVG"},
};

// The numbers of a log's fields.
struct VerifyLog {
    const char *name;
    int range; // 0: it has none
    int direction;
    int date;
};

constexpr int channelField = 1;
constexpr VerifyLog logs[] = {{"Voltage Verify Log.txt", 0, 3, 9}, {"Current Verify Log.txt", 2, 4, 8}};

using Dates = std::array<UnixTime, sizeof(TCalDates) / sizeof(UnixTime)>;

UnixTime dateIn(const QString &text)
{
    // Day, month name and year, parted by single spaces: "5 MAR 2020" becomes QDate(2020, 3, 5). A
    // missing or unreadable part becomes 0, which makes the date invalid and the result 0.
    const QStringList parts = text.split(u' ');
    const QDate date(parseInt(parts.value(2)).value_or(0), MonthFromName(parts.value(1)),
                     parseInt(parts.value(0)).value_or(0));
    return date.isValid() ? toUnixTime(platform::encodeDateTime(date)) : 0;
}

// The dates stand in pairs of charge and discharge: the voltage, then the ranges from 4 down.
void enterLine(std::map<int, Dates> &dates, const VerifyLog &log, const QStringList &fields)
{
    constexpr int ranges = 4;
    const auto field = [&](int number) { return platform::trim(fields.value(number)); };
    const int number = parseInt(field(channelField)).value_or(0);
    const int range = parseInt(field(log.range)).value_or(0);
    const qsizetype direction = QStringList{"CHARGE", "DISCHARGE"}.indexOf(field(log.direction).toUpper());
    if (field(0) != u"Post Calibration" || number < 1 || direction < 0
        || (log.range && (range < 1 || range > ranges)))
        return;
    // Charge is 0 and discharge 1, so the voltage takes places 0 and 1, range 4 takes 2 and 3, and
    // range 1 takes 8 and 9. A new channel starts with zeros, which any valid later date replaces.
    UnixTime &latest = dates[number - 1][2 * (log.range ? ranges + 1 - range : 0) + direction];
    latest = std::max(latest, dateIn(field(log.date)));
}

} // namespace

std::map<int, TCalDates> GetCalDates(const QString &systemFolder)
{
    std::map<int, Dates> dates;
    for (const VerifyLog &log : logs) {
        for (const QString &line :
             platform::readLines(systemFolder + u'\\' + log.name).value_or(QStringList()))
            enterLine(dates, log, line.split(u'\t'));
    }
    std::map<int, TCalDates> records;
    // The cast relies on TCalDates holding its times in the order that enterLine counts them.
    for (const auto &[channel, latest] : dates)
        records[channel] = std::bit_cast<TCalDates>(latest);
    return records;
}

int MonthFromName(const QString &name)
{
    const QString wanted = platform::trim(name).toUpper();
    for (const auto &row : MonthNames) {
        for (int month = 1; const QStringView each : row) {
            // Every text starts with an empty one, so without the first test an empty cell would
            // match.
            if (!each.isEmpty() && wanted.startsWith(each))
                return month;
            ++month;
        }
    }
    return 0;
}

} // namespace engine::remote
