#pragma once

#include "platform/result.h"
#include "platform/time/moment.h"
#include "records/sysevent.h"

#include <map>
#include <optional>
#include <vector>

namespace sysevents {

// The content of an event log, oldest first. The tester may be writing the file meanwhile.
class EventLog
{
public:
    static Result<EventLog> read(const QString &path);

    const QString &path() const { return m_path; } // empty until a log was read
    bool isBackup() const;
    qint64 channelNumberOffset() const { return m_channelNumberOffset; } // of the tester whose log it is
    const std::vector<records::TSysEventStruct> &records() const { return m_records; }
    std::optional<int> rowOfSlot(int slot) const; // the place in the file, by which the engine names a record
    int slotOfRow(int row) const { return (m_firstSlot + row) % int(m_records.size()); }
    // What the engine has written beside the record into WinEvent.txt; it may have several lines.
    QString additionalText(int row) const;

    // The span of the records, or of the last year while there are none.
    platform::DateTime FirstEvent() const;
    platform::DateTime LastEvent() const;

private:
    void loadAddInfo();

    QString m_path;
    qint64 m_channelNumberOffset = 0;
    std::vector<records::TSysEventStruct> m_records;
    int m_firstSlot = 0;                      // of the oldest record
    std::map<int, QString> m_additionalTexts; // by row
};

} // namespace sysevents
