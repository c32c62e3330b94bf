/*
 * Runs one job at a time on a thread of its own and carries its calls back to the UI thread. start
 * opens the inbox and launches the job, which can wait for ticks; onUi queues a call and posts a
 * wake-up that empties the queue. isRunning and cancel can empty it too, so a wake-up that comes
 * later may find nothing to do.
 */
#include "engine/instruments/drivers/outside/sweepthread.h"

#include "engine/base/events/guard.h"
#include "engine/base/timing/sequence.h"
#include "engine/instruments/scheduler/problems.h"
#include "platform/uithread.h"

#include <deque>

namespace engine::instruments {

class SweepThread::Inbox
{
public:
    void setOpen(bool isOpen)
    {
        const std::scoped_lock lock(m_mutex);
        m_isOpen = isOpen;
    }

    void add(std::function<void()> call)
    {
        const std::scoped_lock lock(m_mutex);
        if (m_isOpen)
            m_calls.push_back(std::move(call));
    }

    void runAll()
    {
        while (const std::function<void()> call = takeNext())
            base::guarded(schedulerPlace, call);
    }

private:
    std::function<void()> takeNext()
    {
        const std::scoped_lock lock(m_mutex);
        if (m_calls.empty())
            return {};
        std::function<void()> call = std::move(m_calls.front());
        m_calls.pop_front();
        return call;
    }

    std::mutex m_mutex;
    std::deque<std::function<void()>> m_calls;
    bool m_isOpen = false;
};

SweepThread::SweepThread() : m_inbox(std::make_shared<Inbox>()) {}

void SweepThread::start(std::function<void()> job)
{
    join();
    m_inbox->setOpen(true);
    // Set before the thread exists, or isRunning could say no before the job has begun.
    m_isRunning = true;
    m_thread = std::jthread([this, job = std::move(job)](std::stop_token cancellation) {
        m_cancellation = std::move(cancellation);
        base::guarded(schedulerPlace, job);
        m_isRunning = false;
    });
}

bool SweepThread::isRunning()
{
    if (m_isRunning)
        return true;
    m_inbox->runAll();
    return false;
}

bool SweepThread::tick()
{
    const std::scoped_lock lock(m_mutex);
    m_ticked.notify_all();
    // False when the job hasn't come back to awaitTick since the last tick. The job tests the flag
    // under this lock, so it may be notified before the flag is set.
    return !std::exchange(m_hasTick, true);
}

void SweepThread::cancel()
{
    m_inbox->setOpen(false);
    m_thread.request_stop();
    m_inbox->runAll();
}

void SweepThread::join()
{
    if (m_thread.joinable())
        m_thread.join();
}

void SweepThread::pause(std::chrono::milliseconds time)
{
    std::unique_lock lock(m_mutex);
    // The condition is never true, so ticks don't shorten the pause; the time or a cancellation
    // ends it.
    m_ticked.wait_for(lock, m_cancellation, base::paced(time), [] { return false; });
}

// Ticks that came while the job was at work don't count.
bool SweepThread::awaitTick()
{
    std::unique_lock lock(m_mutex);
    m_hasTick = false;
    // A tick and a cancellation may both be there; the cancellation wins.
    return m_ticked.wait(lock, m_cancellation, [this] { return m_hasTick; }) && !isCancelled();
}

void SweepThread::onUi(std::function<void()> call)
{
    m_inbox->add(std::move(call));
    platform::postToUi([inbox = std::weak_ptr(m_inbox)] {
        if (const auto alive = inbox.lock())
            alive->runAll();
    });
}

} // namespace engine::instruments
