/*
 * Writes raw readings as tab-separated lines, each at the end that m_size remembers.
 */
#include "calibration/core/channels/readinglog.h"

namespace calibration {

Result<void> ReadingLog::open(const QString &path)
{
    return platform::File::open(path, platform::File::Mode::Create).and_then([this](platform::File &&file) {
        m_file = std::move(file);
        m_size = 0;
        return append("I out\tI in\tI adj\r\n");
    });
}

Result<void> ReadingLog::add(const ManualRun::Readings &readings)
{
    return append(
        QString("%1\t%2\t%3\r\n").arg(readings.Iout).arg(readings.Iin).arg(readings.currentWord).toLatin1());
}

Result<void> ReadingLog::append(const QByteArray &line)
{
    // The size grows only after a successful write, so the next line goes over a failed one.
    return m_file.writeAt(m_size, line).map([&] { m_size += line.size(); });
}

} // namespace calibration
