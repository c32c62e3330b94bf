#include "platform/time/ticker.h"

#include "platform/uithread.h"

#include <atomic>
#include <condition_variable>

namespace platform {

using namespace std::chrono;

// Only one tick waits in the event queue at a time. Were they all there, ticks that take longer than the
// period would make every round of the event loop longer than the last, and starve the other timers.
struct Ticker::Ticks : std::enable_shared_from_this<Ticks> {
    void fallDue()
    {
        if (owed < maxBacklog && owed++ == 0)
            post();
    }

    void post()
    {
        postToUi([self = shared_from_this()] { self->deliver(); });
    }

    void deliver()
    {
        if (!alive)
            return;
        if (--owed > 0)
            post();
        tick();
    }

    std::function<void()> tick;
    std::atomic<int> owed = 0;
    bool alive = true;
};

Ticker::Ticker(milliseconds dueTime, milliseconds period, std::function<void()> tick)
    : m_ticks(std::make_shared<Ticks>())
{
    m_ticks->tick = std::move(tick);
    m_thread =
        std::jthread([this, period, due = steady_clock::now() + dueTime](std::stop_token stop) mutable {
            std::mutex mutex;
            std::unique_lock lock(mutex);
            std::condition_variable_any sleep;
            do {
                if (sleep.wait_until(lock, stop, due, [&] { return stop.stop_requested(); }))
                    return;
                m_ticks->fallDue();
                due += period;
            } while (period > 0ms);
        });
}

Ticker::~Ticker()
{
    m_ticks->alive = false;
}

bool sleepUnlessStopped(milliseconds time, const std::stop_token &stop)
{
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any().wait_for(lock, stop, time, [] { return false; });
    return !stop.stop_requested();
}

} // namespace platform
