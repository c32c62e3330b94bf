#pragma once

#include <algorithm>
#include <chrono>
#include <utility>

namespace test {

// A limit that counts the time which this process got: a machine that is busy with others grants more.
class Patience
{
public:
    explicit Patience(std::chrono::milliseconds limit) : m_left(limit) {}

    // To be asked once a round.
    bool isOver()
    {
        constexpr std::chrono::milliseconds longestRound(10);
        constexpr std::chrono::seconds longestInAll(150); // later the test would be killed without a word
        const auto now = Clock::now();
        m_left -= std::min<Clock::duration>(now - std::exchange(m_round, now), longestRound);
        return m_left <= Clock::duration::zero() || now - m_begun > longestInAll;
    }

private:
    using Clock = std::chrono::steady_clock;

    Clock::duration m_left;
    const Clock::time_point m_begun = Clock::now();
    Clock::time_point m_round = m_begun;
};

} // namespace test
