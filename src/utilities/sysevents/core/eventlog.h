#pragma once

#include "platform/datetime.h"
#include "platform/result.h"
#include "records/sysevent.h"

#include <map>
#include <vector>

namespace sysevents {

// The content of an event log, oldest first. The tester may be writing the file meanwhile.
class EventLog
{
public:
    static Result<EventLog> read(const QString &path);

    const QString &path() const { return m_path; } // empty until a log was read
    bool isBackup() const;
    const std::vector<records::TSysEventStruct> &records() const { return m_records; }
    // What the engine has written beside the record into WinEvent.txt; it may have several lines.
    QString additionalText(int row) const;

    // The span of the records, or of the last year while there are none.
    platform::DateTime FirstEvent() const;
    platform::DateTime LastEvent() const;

private:
    void loadAddInfo();

    QString m_path;
    std::vector<records::TSysEventStruct> m_records;
    std::map<int, QString> m_additionalTexts; // by row
};

} // namespace sysevents
