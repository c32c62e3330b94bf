/*
 * Scales one steady clock, counted in nanoseconds, to the units callers want, and waits either by
 * spinning on it or by sleeping.
 */
#include "platform/time/clock.h"

#include <chrono>
#include <thread>

namespace platform {

qint64 counter()
{
    return std::chrono::nanoseconds(std::chrono::steady_clock::now().time_since_epoch()).count();
}

qint64 counterUs()
{
    return counter() / (counterFrequency / 1'000'000);
}

quint64 tick64()
{
    return quint64(counter() / (counterFrequency / 1000));
}

quint32 tick32()
{
    // The low half wraps to 0 after 2^32 ms, about 49.7 days, and gives 1 then.
    return std::max(quint32(tick64()), 1u);
}

void busyWaitUs(qint64 microseconds)
{
    if (microseconds <= 0)
        return;
    const qint64 end = counter() + microseconds * (counterFrequency / 1'000'000);
    while (counter() < end) {
    }
}

void sleepMs(qint64 milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

} // namespace platform
