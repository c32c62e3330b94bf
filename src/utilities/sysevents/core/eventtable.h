#pragma once

#include "utilities/sysevents/core/eventlog.h"

#include <QStringList>

namespace sysevents {

// The columns of the table, the last of which isn't shown: it ties a record to its additional text.
enum Column { Time, Board, Channel, User, Type, Code, Event, AddInfo, Key, columnCount };
QString titleOf(int column);
QString cellOf(const EventLog &log, int row, int column); // empty behind the last record

// The table has one empty row behind the last record.
inline int rowCountOf(const EventLog &log)
{
    return int(log.records().size()) + 1;
}

// With the titles; cells that hold a blank or the separator stand in quotes.
QString tableText(const EventLog &log, QChar separator);

// Range texts such as "1-8,12"; "all" and an empty one match everything.
struct FindData {
    QString Brds = "All", Chans = "All", ETypes = "All", EIDs = "All";
};
// For typed ones, before they are searched for or counted.
Result<void> checkRanges(const QStringList &ranges);

// The next row behind or before `row` that matches, from the end on from the beginning again.
enum class Direction { Forward, Backward };
std::optional<int> FindNext(const EventLog &log, const FindData &wanted, int row, Direction direction);

// What the digital ports of a high-power tester say, if the event tells them.
std::optional<QString> portStates(const QString &event);
// The processes that ran when the tester was held up, sorted.
QStringList processesOf(const EventLog &log, int row);

} // namespace sysevents
