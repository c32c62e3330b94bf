#include "engine/base/timing/sequence.h"

#include "engine/base/events/guard.h"
#include "engine/base/timing/clocks.h"

namespace engine::base {
namespace {

using namespace std::chrono_literals;

constexpr int sequencePlace = 1500;
constexpr auto lookInterval = 2ms;

struct Pace {
    std::atomic<double> factor = 1; // the analyzers' threads read it too
};

constinit UnitOf<Pace> pace;

} // namespace

Unit &paceUnit()
{
    return pace;
}

void setPace(double factor)
{
    pace->factor = factor;
}

std::chrono::milliseconds paced(std::chrono::milliseconds time)
{
    return std::chrono::ceil<std::chrono::milliseconds>(time / pace->factor.load());
}

void Stopwatch::restart()
{
    m_startMs = PerfCounterMs();
}

bool Stopwatch::hasRun(std::chrono::milliseconds time) const
{
    return !m_startMs || PerfCounterMs() - *m_startMs >= paced(time).count();
}

Sequence::Sequence()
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

Sequence &Sequence::until(std::function<bool()> condition)
{
    (m_isRunning ? m_added : m_steps).push_back(std::move(condition));
    if (!m_isRunning && !m_timer.isActive())
        m_timer.start(0ms);
    return *this;
}

Sequence &Sequence::pause(std::chrono::milliseconds time)
{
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
    while (!m_steps.empty() && !m_isRunning) {
        run();
        platform::sleepMs(lookInterval.count());
    }
}

void Sequence::run()
{
    for (bool isDone = true; isDone && !m_steps.empty();) {
        std::function<bool()> step = std::move(m_steps.front());
        m_steps.pop_front();
        m_wasCleared = false;
        m_isRunning = true;
        isDone = guarded(sequencePlace, true, step);
        m_isRunning = false;
        if (!isDone && !m_wasCleared)
            m_steps.push_front(std::move(step));
        m_steps.insert(m_steps.begin(), std::move_iterator(m_added.begin()),
                       std::move_iterator(m_added.end()));
        m_added.clear();
    }
    if (!m_steps.empty())
        m_timer.start(lookInterval);
}

} // namespace engine::base
