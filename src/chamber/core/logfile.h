#pragma once

#include "platform/files/files.h"
#include "platform/time/datetime.h"

#include <mutex>

namespace chamber {

// A type's own log: a line for each event, with its time. Any thread may write. Chambers that are switched
// off for months fill it too, so a long file makes room and is kept once, as ".old".
class LogFile
{
public:
    static constexpr qint64 longest = 10 << 20;

    explicit LogFile(QString path) : m_path(std::move(path)) {}

    void write(const QString &line) const
    {
        const std::scoped_lock lock(m_mutex);
        if (platform::fileSize(m_path).value_or(0) > longest)
            makeRoom();
        const QString entry = platform::dateTimeText(platform::now()) + '\t' + line + "\r\n";
        if (const auto written = platform::appendToFile(m_path, entry.toLatin1()); !written)
            qWarning("%s", qPrintable(written.error()));
    }

private:
    void makeRoom() const
    {
        const QString old = m_path + ".old";
        const auto moved =
            platform::removeFile(old).and_then([&] { return platform::moveFile(m_path, old); });
        if (!moved)
            qWarning("%s", qPrintable(moved.error()));
    }

    const QString m_path;
    mutable std::mutex m_mutex;
};

} // namespace chamber
