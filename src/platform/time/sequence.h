#pragma once

#include <QTimer>

#include <chrono>
#include <deque>
#include <functional>
#include <optional>

// Waiting for relays, instruments and people on a thread that has other work too, without holding it up.
namespace platform {

// For simulated devices: all pauses and periods pass this much faster. Reply time-outs stay as they are.
void setPace(double factor);
std::chrono::milliseconds paced(std::chrono::milliseconds time);

class Stopwatch
{
public:
    void restart();
    bool hasRun(std::chrono::milliseconds time) const; // also when it was never started

private:
    std::optional<std::chrono::steady_clock::time_point> m_start;
};

// Steps that run one after the other from the event loop. Those that a step adds come next, like a
// subroutine; all others come last.
class Sequence
{
public:
    using Step = std::function<bool()>; // whether the next one may run
    // Runs a step, and takes what it throws. Without one nothing may be thrown.
    using Runner = bool (*)(const Step &);

    explicit Sequence(Runner runner = nullptr);

    Sequence &then(std::function<void()> step);
    Sequence &until(Step condition);
    Sequence &pause(std::chrono::milliseconds time);

    bool isIdle() const { return m_steps.empty() && !m_isRunning; }
    void clear();
    // Waits for the last step; only for the shutdown.
    void finish();

private:
    void run();

    Runner m_runner;
    std::deque<Step> m_steps, m_added;
    bool m_isRunning = false;
    bool m_wasCleared = false;
    QTimer m_timer;
};

} // namespace platform
