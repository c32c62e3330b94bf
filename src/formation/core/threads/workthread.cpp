/*
 * Works off a queue of functions on a thread of its own and calls a tick between them when it is
 * due. post() adds under the mutex and wakes run(), which takes one entry at a time until finish()
 * requests the stop and joins.
 */
#include "formation/core/threads/workthread.h"

namespace formation {

WorkThread::WorkThread(std::function<void()> tick, std::chrono::milliseconds period)
    : m_tick(std::move(tick)), m_period(period), m_thread([this](const std::stop_token &stop) { run(stop); })
{}

void WorkThread::finish()
{
    m_thread.request_stop();
    if (m_thread.joinable())
        m_thread.join();
}

void WorkThread::post(std::function<void()> work)
{
    {
        const std::scoped_lock lock(m_mutex);
        m_queue.push_back(std::move(work));
    }
    m_wake.notify_one();
}

void WorkThread::run(const std::stop_token &stop)
{
    auto nextTick = std::chrono::steady_clock::now(); // the first one at once
    std::unique_lock lock(m_mutex);
    while (true) {
        m_wake.wait_until(lock, stop, nextTick, [&] { return !m_queue.empty(); });
        if (!m_queue.empty()) {
            const std::function<void()> work = std::move(m_queue.front());
            m_queue.pop_front();
            // Unlocked while it runs, so that the work can call post() itself without a deadlock.
            lock.unlock();
            work();
            lock.lock();
        } else if (stop.stop_requested()) {
            // Reached only with an empty queue, so work posted before the stop is still done.
            return;
        }
        if (std::chrono::steady_clock::now() < nextTick)
            continue;
        if (m_tick) {
            lock.unlock();
            m_tick();
            lock.lock();
        }
        nextTick = std::chrono::steady_clock::now() + m_period;
    }
}

} // namespace formation
