#pragma once

#include "platform/files/files.h"
#include "platform/time/datetime.h"

namespace chamber {

// A type's own log: a line for each event, with its time. Any thread may write.
class LogFile
{
public:
    explicit LogFile(QString path) : m_path(std::move(path)) {}

    void write(const QString &line) const
    {
        const QString entry = platform::dateTimeText(platform::now()) + '\t' + line + "\r\n";
        if (const auto written = platform::appendToFile(m_path, entry.toLatin1()); !written)
            qWarning("%s", qPrintable(written.error()));
    }

private:
    QString m_path;
};

} // namespace chamber
