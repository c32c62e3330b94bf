#pragma once

#include "calibration/core/channels/manualrun.h"
#include "platform/files/file.h"

namespace calibration {

// The raw readings of runs by hand as a text file.
class ReadingLog
{
public:
    // Replaces the file.
    Result<void> open(const QString &path);
    bool isOpen() const { return m_file.isOpen(); }
    void close() { m_file.close(); }

    Result<void> add(const ManualRun::Readings &readings);

private:
    Result<void> append(const QByteArray &line);

    platform::File m_file;
    qint64 m_size = 0;
};

} // namespace calibration
