/*
 * Reads an event log into memory, oldest record first, and joins it with the texts that lie beside
 * it in WinEvent.txt. The file is a ring of slots that starts with the number of the newest one;
 * read() rotates the records and keeps the shift in m_firstSlot, by which rows and slots are
 * converted. loadAddInfo() has to run after the rotation, since it files the texts by row.
 */
#include "utilities/sysevents/core/eventlog.h"

#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"

namespace sysevents {
namespace {

// Times count in days, so the last decimal is 8.64 ms. Records are matched to texts by comparing
// keys as strings, so this must equal the decimals in WinEvent.txt.
constexpr int keyDecimals = 7;

struct TextEntry {
    QString key; // the record's time
    double time;
    QString text;
};

// A line that begins with a time and a tab opens an entry; any other continues the one before.
// "45000.1234567", tab, "Door" opens one, while "3", tab, "volts" is appended whole.
std::vector<TextEntry> entriesOf(const QStringList &lines)
{
    constexpr double earliestTime = 40'000; // a smaller number is no time of a record, but part of a text
    std::vector<TextEntry> entries;
    for (const QString &line : lines) {
        const qsizetype tab = line.indexOf(u'\t');
        const QString key = line.left(std::max<qsizetype>(tab, 0));
        if (const double time = platform::parseFloat(key).value_or(0); time > earliestTime)
            entries.push_back({key, time, line.sliced(tab + 1)});
        else if (!entries.empty()) // a cut file begins in the middle of a text
            entries.back().text += "\r\n" + line;
    }
    return entries;
}

} // namespace

Result<EventLog> EventLog::read(const QString &path)
{
    return platform::readFile(path).map([&](const QByteArray &content) {
        EventLog log;
        log.m_path = path;
        // A missing or unreadable System.ini is no error; the offset is then 0.
        log.m_channelNumberOffset = platform::IniFile::load(platform::folderOf(path) + "\\System.ini")
                                        .value_or(platform::IniFile())
                                        .readInt(u"System_Settings", u"ChannelNumberOffset", 0);
        // The division drops a record that is only partly written, and a file shorter than its
        // header gives 0 records.
        const int count =
            int(std::max<qint64>(content.size() - records::sysEventOffset(0), 0) / records::sysEventSize);
        qint32 newest = -1;
        if (content.size() >= qsizetype(sizeof newest))
            std::memcpy(&newest, content.constData(), sizeof newest);
        log.m_records.resize(count);
        if (count > 0)
            std::memcpy(log.m_records.data(), content.constData() + records::sysEventOffset(0),
                        count * records::sysEventSize);
        // With 5 slots and 1 as the newest, the oldest is slot 2 and the order becomes 2, 3, 4, 0,
        // 1. If the newest is the last slot or out of range, the file order stands.
        if (newest >= 0 && newest < count - 1)
            log.m_firstSlot = newest + 1;
        std::ranges::rotate(log.m_records, log.m_records.begin() + log.m_firstSlot);
        log.loadAddInfo();
        return log;
    });
}

// Events that follow each other within a hundredth of a second have the same key; their texts stand in order.
// Not every event has one, but a step's note always does: no other event may take it.
void EventLog::loadAddInfo()
{
    // Without this file the log is still valid, only without additional texts.
    const Result<QStringList> lines = platform::readLines(platform::folderOf(m_path) + "\\WinEvent.txt");
    if (!lines)
        return;
    struct Moment {
        std::vector<QString> texts;
        std::vector<int> rows;
    };
    std::map<QString, Moment> moments;
    double earliest = std::numeric_limits<double>::max();
    for (TextEntry &entry : entriesOf(*lines)) {
        earliest = std::min(earliest, entry.time);
        moments[entry.key].texts.push_back(std::move(entry.text));
    }
    // A key is rounded, so its record may be slightly earlier than the number it gives. The margin
    // keeps such a record from being skipped as older than all texts.
    constexpr double rounding = 1e-6;
    for (int row = 0; row < int(m_records.size()); ++row) {
        const platform::DateTime time = m_records[row].TimeStamp;
        if (!(time >= earliest - rounding))
            continue;
        const auto moment = moments.find(platform::formatFixed(time, keyDecimals));
        if (moment != moments.end())
            moment->second.rows.push_back(row);
    }
    const auto isStepNote = [this](int row) {
        return m_records[row].SysEventType == records::procedureEvents;
    };
    for (const auto &[key, moment] : moments) {
        // The step notes of this moment that are still to be served.
        auto notes = std::ranges::count_if(moment.rows, isStepNote);
        auto text = moment.texts.begin();
        for (const int row : moment.rows) {
            const bool isNote = isStepNote(row);
            notes -= isNote;
            // A note takes any text left; another event only one that no later note needs. With
            // one text for an event and a note, the event sees 1 > 1 and passes, and the note gets
            // it.
            if (const auto left = moment.texts.end() - text; left > (isNote ? 0 : notes))
                m_additionalTexts[row] = *text++;
        }
    }
}

std::optional<int> EventLog::rowOfSlot(int slot) const
{
    const int count = int(m_records.size());
    if (slot < 0 || slot >= count)
        return {};
    // The count is added so that the difference can't be negative: with 5 records and first slot
    // 2, slot 1 is row (1 - 2 + 5) % 5 = 4, the newest.
    return (slot - m_firstSlot + count) % count;
}

bool EventLog::isBackup() const
{
    return platform::fileNameOf(m_path).startsWith("SysEvent Backup ", Qt::CaseInsensitive);
}

QString EventLog::additionalText(int row) const
{
    const auto text = m_additionalTexts.find(row);
    return text == m_additionalTexts.end() ? QString() : text->second;
}

platform::DateTime EventLog::FirstEvent() const
{
    constexpr double year = 365;
    return m_records.empty() ? platform::now() - year : m_records.front().TimeStamp;
}

platform::DateTime EventLog::LastEvent() const
{
    return m_records.empty() ? platform::now() : m_records.back().TimeStamp;
}

} // namespace sysevents
