#pragma once

#include "engine/base/unit.h"

#include <QTimer>

#include <chrono>
#include <deque>
#include <functional>
#include <optional>

// Waiting for relays and analyzers on the thread that polls, without holding it up.
namespace engine::base {

Unit &paceUnit();
// For simulated analyzers: all pauses and periods pass this much faster. Reply time-outs stay as they are.
void setPace(double factor);
std::chrono::milliseconds paced(std::chrono::milliseconds time);

class Stopwatch
{
public:
    void restart();
    bool hasRun(std::chrono::milliseconds time) const; // also when it was never started

private:
    std::optional<qint64> m_startMs;
};

// Steps that run one after the other from the event loop. Those that a step adds come next, like a
// subroutine; all others come last. A step that throws is reported, and the rest goes on.
class Sequence
{
public:
    Sequence();

    Sequence &then(std::function<void()> step);
    Sequence &until(std::function<bool()> condition);
    Sequence &pause(std::chrono::milliseconds time);

    bool isIdle() const { return m_steps.empty() && !m_isRunning; }
    void clear();
    // Waits for the last step; only for the shutdown.
    void finish();

private:
    void run();

    std::deque<std::function<bool()>> m_steps, m_added;
    bool m_isRunning = false;
    bool m_wasCleared = false;
    QTimer m_timer;
};

} // namespace engine::base
