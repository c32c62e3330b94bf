/*
 * Turns an event log into the cells of a table, into one text of the whole table and into the
 * answers to searches. Rows are those of the log plus an empty one at the end, which cellOf()
 * leaves blank and matches() gives values of its own. FindNext() walks the rows as a ring and
 * tests each against four range texts. portStates() and processesOf() pick details out of the
 * texts that belong to an event.
 */
#include "utilities/sysevents/core/eventtable.h"

#include "events/eventtext.h"
#include "formats/rangelist.h"
#include "formats/typedlist.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"

namespace sysevents {
namespace {

using records::TSysEventStruct;

// Records without a board or channel are searched as 0, which no numbering from one uses for a
// board.
int searchedNumber(quint16 index, qint64 number)
{
    return index == records::noBoardOrChannel ? 0 : int(number);
}

bool matches(const EventLog &log, const std::array<QByteArray, 4> &ranges, int row)
{
    // Type and code are -1 here, so ranges of ordinary numbers pass the empty row by, while a
    // search for "all" in every field stops at it.
    std::array<int, 4> values = {0, 0, -1, -1}; // of the empty row
    if (row < int(log.records().size())) {
        const TSysEventStruct &record = log.records()[row];
        // Boards are stored from 0 but shown and searched from 1.
        values = {searchedNumber(record.Info.Brd, record.Info.Brd + 1),
                  searchedNumber(record.Info.Chan, events::shownChannel(record, log.channelNumberOffset())),
                  record.SysEventType, record.SysEventID};
    }
    for (size_t i = 0; i < ranges.size(); ++i) {
        if (!formats::rangeHolds(ranges[i], values[i]))
            return false;
    }
    return true;
}

void appendQuoted(QString &text, const QString &cell, QChar separator)
{
    // Blanks, control characters, quotes and the separator force quotes. An empty cell counts as
    // plain, as all_of() holds for no characters, and nothing is written for it.
    const bool isPlain = std::ranges::all_of(cell, [&](QChar each) {
        return each > u' ' && each != u'"' && each != separator && each != u'\x7f';
    });
    if (isPlain) {
        text += cell;
        return;
    }
    text += u'"';
    // Quotes within the cell are doubled, so a"b becomes "a""b".
    text += cell.contains(u'"') ? QString(cell).replace(u'"', "\"\"") : cell;
    text += u'"';
}

} // namespace

QString titleOf(int column)
{
    // In the order of enum Column, with an empty title for Key. The column is not checked, so it
    // must lie from 0 to columnCount - 1.
    static constexpr const char *titles[columnCount] = {
        "Date and time", "Board(1)", "Chan(1)", "User ID", "E-type", "E-ID", "Event", "Add. info", ""};
    return titles[column];
}

QString cellOf(const EventLog &log, int row, int column)
{
    // The empty row behind the last record ends here too, which is why callers may ask for it.
    if (row < 0 || row >= int(log.records().size()))
        return {};
    const TSysEventStruct &record = log.records()[row];
    switch (column) {
    case Time:
        return platform::formatDateTime(u"MM/dd/yyyy  hh:mm:ss.zzz  AP", record.TimeStamp);
    case Board:
        return events::numberFromOne(record.Info.Brd);
    case Channel:
        return record.Info.Chan == records::noBoardOrChannel
                   ? "-"
                   : QString::number(events::shownChannel(record, log.channelNumberOffset()));
    case User:
        return platform::trimmedText(record.Info.UserID);
    case Type:
        return QString::number(record.SysEventType);
    case Code:
        return QString::number(record.SysEventID);
    case Event:
        return events::SysEventText(record, log.channelNumberOffset());
    case AddInfo:
        return log.additionalText(row);
    default:
        // The Key column: the time with 7 decimals, the same form by which the log finds the
        // additional texts.
        return platform::formatFixed(record.TimeStamp, 7);
    }
}

QString tableText(const EventLog &log, QChar separator)
{
    constexpr qsizetype usualRow = 160;
    QString text;
    text.reserve(rowCountOf(log) * usualRow);
    // Row -1 stands for the titles. The loop includes the empty last row and the Key column, so
    // the text ends with a line of 8 separators.
    for (int row = -1; row < rowCountOf(log); ++row) {
        for (int column = 0; column < columnCount; ++column) {
            if (column > 0)
                text += separator;
            appendQuoted(text, row < 0 ? titleOf(column) : cellOf(log, row, column), separator);
        }
        text += "\r\n";
    }
    return text;
}

Result<void> checkRanges(const QStringList &ranges)
{
    // Stops at the first range that fails and hands on its error.
    for (const QString &range : ranges) {
        if (const Result<void> checked = formats::checkTypedList(range); !checked)
            return checked;
    }
    return {};
}

std::optional<int> FindNext(const EventLog &log, const FindData &wanted, int row, Direction direction)
{
    // Converted once, ahead of the loop, because the range test takes bytes and runs up to four
    // times a row.
    const std::array ranges = {wanted.Brds.toLatin1(), wanted.Chans.toLatin1(), wanted.ETypes.toLatin1(),
                               wanted.EIDs.toLatin1()};
    const int rows = rowCountOf(log);
    // Going back is done as rows - 1 steps forward, which keeps the sum from turning negative:
    // with 5 rows, row 0 leads to (0 + 4) % 5 = 4. There is always at least the empty row, so the
    // modulo is never by 0.
    const int step = direction == Direction::Forward ? 1 : rows - 1;
    // Visits each row once and the starting row last, so a lone match is found again from itself.
    for (int tried = 0; tried < rows; ++tried) {
        row = (row + step) % rows;
        if (matches(log, ranges, row))
            return row;
    }
    return {};
}

std::optional<QString> portStates(const QString &event)
{
    std::array<QString, 4> ports;
    for (int port = 0; port < int(ports.size()); ++port) {
        constexpr int nameLength = 6, pins = 8; // the name and one character behind it
        // All four ports must be named in the text; if one is missing there is no answer at all.
        const qsizetype at = event.indexOf("Port" + QString(QChar('A' + port)));
        if (at < 0)
            return {};
        ports[port] = event.mid(at + nameLength, pins);
    }
    // Positions count from 1 at the left of the digits. Anything but a "0", even a missing digit,
    // counts as on.
    const auto isOff = [&](int port, int position) { return ports[port].mid(position - 1, 1) == u"0"; };
    const auto contactor = [&](int number, int position, QChar side) {
        return QString("K%1  Contactor is %2 - this is the big giant contactor acting as IO relay %3 side ")
            .arg(number)
            .arg(isOff(1, position) ? "OFF" : "ON", side);
    };
    const auto phase = [&](QChar name, int position) {
        return QString("%1 phase power   power %2").arg(name).arg(isOff(2, position) ? "LOST" : "present");
    };
    // Here a "0" is the good state, unlike for the phases. "PortA=00001000" has 0 in position 8
    // and 1 in position 5, so it reads as E-Stop OK and the resistor bypassed.
    const QString emergencyStop =
        isOff(0, 8)
            ? "E-Stop OK "
            : "Something wrong with e-stop loop. K10 is de-energized and ABB Breaker has been fired to "
              "off position. Either the ABB Breaker itself (manually tripped), either of the two Bridge "
              "breakers \"off\",  a door has opened, a phase is out, or emergency sw pushed.";
    const QString resistor = isOff(0, 5)
                                 ? "Charge Resistor Bypass - is starting a test and resistor is placed "
                                   "in series to charge to load voltage "
                                 : "Charge Resistor Bypass - Charge resistor is bypassed this is normal "
                                   "operation";
    // Each port's raw digits stand before their explanation; PortD has the digits alone.
    return QStringList{"PortA=" + ports[0],
                       emergencyStop,
                       resistor,
                       "PortB=" + ports[1],
                       contactor(7, 6, u'+') + u'\n' + contactor(8, 5, u'-'),
                       "PortC=" + ports[2],
                       phase(u'A', 8) + u'\n' + phase(u'B', 7) + u'\n' + phase(u'C', 6),
                       "PortD=" + ports[3]}
        .join("\n\n");
}

QStringList processesOf(const EventLog &log, int row)
{
    constexpr int firstHoldUp = 200, lastHoldUp = 208;
    if (row < 0 || row >= int(log.records().size()))
        return {};
    const TSysEventStruct &record = log.records()[row];
    // Only events of type 0 with codes 200 to 208 carry a list of processes; for others the
    // additional text isn't looked at.
    if (record.SysEventType != 0 || record.SysEventID < firstHoldUp || record.SysEventID > lastHoldUp)
        return {};
    QStringList names;
    QString name;
    bool isQuoted = false;
    // Blanks, control characters and commas part the names, except within quotes, which are
    // dropped themselves: a.exe, "My Tool.exe" gives a.exe and My Tool.exe. Separators in a row
    // add no empty names.
    for (const QChar each : log.additionalText(row)) {
        if (each == u'"') {
            isQuoted = !isQuoted;
        } else if (isQuoted || (each > u' ' && each != u',')) {
            name += each;
        } else if (!name.isEmpty()) {
            names << std::exchange(name, {});
        }
    }
    // The last name usually has no separator behind it and would be lost without this.
    if (!name.isEmpty())
        names << name;
    names.sort(Qt::CaseInsensitive);
    return names;
}

} // namespace sysevents
