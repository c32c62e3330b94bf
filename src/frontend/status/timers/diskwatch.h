#pragma once

#include "platform/result.h"

namespace frontend {

// Stops all testing before the disk is full.
class DiskWatch
{
public:
    // Every ten seconds. A query that failed says nothing about the disk, and changes nothing.
    void judge(const Result<quint64> &freeBytes);

private:
    int m_lowReadings = 0;
    bool m_hasShutDown = false;
    bool m_queryFails = false;
};

} // namespace frontend
