#pragma once

#include <QStringList>

#include <atomic>
#include <mutex>

namespace chamber::stepped {

// What the driver and its window share. Any thread may call.
class Desk
{
public:
    std::atomic<int> rxWait = 0; // changes at once, unlike the other settings

    void setLogging(bool isOn) { m_isLogging = isOn; }
    bool isLogging() const { return m_isLogging; }

    void log(const QString &line)
    {
        if (!m_isLogging)
            return;
        constexpr qsizetype mostLines = 10'000; // should the window come to a standstill
        const std::scoped_lock lock(m_mutex);
        m_lines << line;
        if (m_lines.size() > mostLines)
            m_lines.removeFirst();
    }
    QStringList takeLines()
    {
        const std::scoped_lock lock(m_mutex);
        return std::exchange(m_lines, {});
    }

private:
    std::atomic<bool> m_isLogging = false;
    std::mutex m_mutex;
    QStringList m_lines;
};

} // namespace chamber::stepped
