#pragma once

#include "engine/api/base.h"
#include "engine/base/unit.h"
#include "platform/time/clock.h"
#include "platform/time/moment.h"

// Any thread may read the clocks. GetTickDiff, an export, compares 32-bit ticks.
namespace engine::base {

inline quint64 GetTickCount64ms()
{
    return platform::tick64();
}

inline qint64 PerfCounterMs()
{
    return platform::counter() / (platform::counterFrequency / 1000);
}

inline qint64 PerfCounterUs()
{
    return platform::counterUs();
}

inline void BusyWaitUs(qint32 microseconds)
{
    platform::busyWaitUs(microseconds);
}

// The time of day that would show if nobody had set the clock since the first call. For intervals only.
platform::DateTime steadyTime();

// Between two readings of platform::counter().
quint64 PerfCounterDiffMs(quint64 from, quint64 to);

Unit &clocksUnit();

// The communication counters at the last ten calls of UpdatePerfBuffer, the oldest first.
std::array<records::TCommCounters, 10> PerfCounterHistory();

} // namespace engine::base
