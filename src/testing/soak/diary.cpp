/*
 * Keeps time and messages on one monotonic clock, which a change of the system's time doesn't
 * move.
 */
#include "testing/soak/diary.h"

#include <chrono>
#include <cstdio>
#include <thread>

namespace soak {

using Seconds = std::chrono::duration<double>;

double now()
{
    // Set once, by whichever thread calls first.
    static const auto start = std::chrono::steady_clock::now();
    return Seconds(std::chrono::steady_clock::now() - start).count();
}

void pause(double seconds)
{
    std::this_thread::sleep_for(Seconds(seconds));
}

void tell(const QString &text)
{
    std::fprintf(stderr, "%8.2f  %s\n", now(), qPrintable(text));
}

} // namespace soak
