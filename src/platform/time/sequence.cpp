/*
 * Works through queued steps from a single-shot timer: run() goes on until a step returns false,
 * then looks again after lookInterval. Steps queued by a running step wait in m_added until it
 * returns. setPace() shortens or stretches the pauses.
 */
#include "platform/time/sequence.h"

#include "platform/time/clock.h"

#include <atomic>
#include <memory>

namespace platform {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr auto lookInterval = 2ms;

constinit std::atomic<double> pace = 1; // other threads read it too

} // namespace

void setPace(double factor)
{
    pace = factor;
}

std::chrono::milliseconds paced(std::chrono::milliseconds time)
{
    // Rounded up: 10 ms at a pace of 3 are 4 ms, not 3.
    return std::chrono::ceil<std::chrono::milliseconds>(time / pace.load());
}

void Stopwatch::restart()
{
    m_start = Clock::now();
}

bool Stopwatch::hasRun(std::chrono::milliseconds time) const
{
    return !m_start || Clock::now() - *m_start >= paced(time);
}

Sequence::Sequence(Runner runner) : m_runner(runner)
{
    m_timer.setSingleShot(true);
    m_timer.callOnTimeout([this] { run(); });
}

Sequence &Sequence::then(std::function<void()> step)
{
    return until([step = std::move(step)] {
        step();
        return true;
    });
}

Sequence &Sequence::until(Step condition)
{
    (m_isRunning ? m_added : m_steps).push_back(std::move(condition));
    if (!m_isRunning && !m_timer.isActive())
        m_timer.start(0ms);
    return *this;
}

Sequence &Sequence::pause(std::chrono::milliseconds time)
{
    // Shared, because two steps use it: one starts it when its turn comes, the other asks it.
    const auto watch = std::make_shared<Stopwatch>();
    return then([watch] { watch->restart(); }).until([watch, time] { return watch->hasRun(time); });
}

void Sequence::clear()
{
    m_steps.clear();
    m_added.clear();
    m_wasCleared = true;
}

void Sequence::finish()
{
    // From within a step this returns at once, as run() must not nest.
    while (!m_steps.empty() && !m_isRunning) {
        run();
        sleepMs(lookInterval.count());
    }
}

void Sequence::run()
{
    for (bool isDone = true; isDone && !m_steps.empty();) {
        // Taken out before it runs, since the step may call clear().
        Step step = std::move(m_steps.front());
        m_steps.pop_front();
        m_wasCleared = false;
        m_isRunning = true;
        isDone = m_runner ? m_runner(step) : step();
        m_isRunning = false;
        if (!isDone && !m_wasCleared)
            m_steps.push_front(std::move(step));
        // What a step added goes to the front, ahead of the step itself if that isn't done: A
        // adding X before B gives X, B.
        m_steps.insert(m_steps.begin(), std::move_iterator(m_added.begin()),
                       std::move_iterator(m_added.end()));
        m_added.clear();
    }
    if (!m_steps.empty())
        m_timer.start(lookInterval);
}

} // namespace platform
