#include "engine/base/timing/clocks.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "platform/time/datetime.h"
#include "records/system.h"

namespace engine::base {
namespace {

constexpr int perfBufferPlace = 70;

constinit UnitOf<std::array<records::TCommCounters, 10>> history;

// One short across a wrap; the callers know it.
template<typename Tick>
Tick ticksBetween(Tick from, Tick to)
{
    return from <= to ? to - from : (std::numeric_limits<Tick>::max() - from) + to;
}

} // namespace

platform::DateTime steadyTime()
{
    const auto daysOfCounter = [] {
        return double(platform::counter()) / platform::counterFrequency / 86'400;
    };
    static const platform::DateTime origin = platform::now() - daysOfCounter();
    return origin + daysOfCounter();
}

quint64 PerfCounterDiffMs(quint64 from, quint64 to)
{
    // Multiplying by 1000 first would overflow after 213 days.
    return ticksBetween(from, to) / (platform::counterFrequency / 1000);
}

Unit &clocksUnit()
{
    return history;
}

std::array<records::TCommCounters, 10> PerfCounterHistory()
{
    return *history;
}

extern "C" qint64 GetTickCountCurrency()
{
    return qint64(GetTickCount64ms());
}

extern "C" quint32 GetTickDiff(quint32 from, quint32 to)
{
    return ticksBetween(from, to);
}

extern "C" void UpdatePerfBuffer()
{
    guarded(perfBufferPlace, [] {
        const records::TCommCounters newest = *shared().commCounters;
        *std::shift_left(history->begin(), history->end(), 1) = newest;
    });
}

} // namespace engine::base
