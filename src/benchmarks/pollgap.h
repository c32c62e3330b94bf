#pragma once

#include "platform/time/clock.h"
#include "simulator/board/simulatedboard.h"

#include <thread>

namespace bench {

inline constexpr int tickMs = 25;

// The longest time for which the board went without a poll while `work` ran, as the board saw it. `work` has
// to drive the polling as a front end would; the time before the first poll and after the last one counts.
template<typename Work>
double longestPollGapMs(simulator::SimulatedBoard &board, Work &&work)
{
    const auto takeGap = [](simulator::Device &device) { return device.takeLongestPollGap(); };
    board.with(takeGap);
    work();
    return std::chrono::duration<double, std::milli>(board.with(takeGap)).count();
}

// How much longer that gap is than the longest pause of a thread that does nothing but wake at each tick of
// the tester: what the machine does to any program is left out.
template<typename Work>
double pollDelayMs(simulator::SimulatedBoard &board, Work &&work)
{
    using Clock = std::chrono::steady_clock;
    Clock::duration longestPause{};
    double gap = 0;
    {
        const std::jthread bare([&](const std::stop_token &stop) {
            for (auto last = Clock::now(); !stop.stop_requested();) {
                platform::sleepMs(tickMs);
                const auto now = Clock::now();
                longestPause = std::max(longestPause, now - std::exchange(last, now));
            }
        });
        gap = longestPollGapMs(board, std::forward<Work>(work));
    }
    return gap - std::chrono::duration<double, std::milli>(longestPause).count();
}

} // namespace bench
