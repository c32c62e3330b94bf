#pragma once

#include "simulator/board/simulatedboard.h"

namespace bench {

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

} // namespace bench
