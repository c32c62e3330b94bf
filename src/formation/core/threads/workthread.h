#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

namespace formation {

// Runs what it is given, one after the other, and between that `tick` every `period`.
class WorkThread
{
public:
    explicit WorkThread(std::function<void()> tick = {},
                        std::chrono::milliseconds period = std::chrono::hours(1));
    ~WorkThread() { finish(); }

    void post(std::function<void()> work); // from any thread
    // Runs what was posted and ends the thread. What is posted later never runs.
    void finish();

private:
    void run(const std::stop_token &stop);

    std::mutex m_mutex;
    std::condition_variable_any m_wake;
    std::deque<std::function<void()>> m_queue;
    const std::function<void()> m_tick;
    const std::chrono::milliseconds m_period;
    std::jthread m_thread;
};

} // namespace formation
