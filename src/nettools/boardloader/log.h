#pragma once

#include <QStringList>

namespace boardloader {

// All that the program tells. Lines are rewritten in place as work goes on.
class Log
{
public:
    const QStringList &lines() const { return m_lines; }

    // Returns the new line's index.
    int add(const QString &line = {})
    {
        m_lines << line;
        return int(m_lines.size()) - 1;
    }
    // Empty lines fill the way to one that is not there yet.
    QString &line(int index)
    {
        m_lines.resize(std::max(m_lines.size(), qsizetype(index) + 1));
        return m_lines[index];
    }
    QString &last() { return line(std::max(0, int(m_lines.size()) - 1)); }
    void clear() { m_lines.clear(); }

private:
    QStringList m_lines;
};

} // namespace boardloader
