#pragma once

#include <QStringList>

#include <mutex>

namespace chamber {

// The lines of the communication list on their way to the window; any thread may add some.
class Journal
{
public:
    static constexpr int mostLines = 200;

    void AddCommStatus(const QString &line)
    {
        const std::scoped_lock lock(m_mutex);
        m_lines << line;
        if (m_lines.size() > mostLines)
            m_lines.removeFirst();
    }

    QStringList take()
    {
        const std::scoped_lock lock(m_mutex);
        return std::exchange(m_lines, {});
    }

private:
    std::mutex m_mutex;
    QStringList m_lines;
};

} // namespace chamber
