#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <thread>

namespace engine::instruments {

// The thread on which one analyzer is talked to, a job at a time. A job reads from top to bottom and may
// wait. Once it is cancelled it runs out: its waits return at once, and nothing of it reaches the UI thread.
class SweepThread
{
public:
    SweepThread();

    // For the UI thread.
    void start(std::function<void()> job); // only while none is running
    bool isRunning();                      // before it says no, it runs what the job has left for onUi
    bool tick();                           // false while it is at work since the last one
    void cancel();                         // what was given to onUi until now is run first
    void join();

    // For the job.
    std::stop_token cancellation() const { return m_cancellation; }
    bool isCancelled() const { return m_cancellation.stop_requested(); }
    void pause(std::chrono::milliseconds time);
    bool awaitTick(); // false when cancelled

    // From any thread; the calls keep their order.
    void onUi(std::function<void()> call);

private:
    class Inbox;

    std::shared_ptr<Inbox> m_inbox; // the calls that are posted hold it weakly
    std::stop_token m_cancellation;
    std::atomic<bool> m_isRunning = false;
    std::mutex m_mutex;
    std::condition_variable_any m_ticked;
    bool m_hasTick = false;
    std::jthread m_thread;
};

} // namespace engine::instruments
