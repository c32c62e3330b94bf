/*
 * A thread of its own sleeps until a tick is due and posts it to the UI thread, where the shared
 * m_alive, cleared by the destructor, decides whether it still runs.
 */
#include "platform/ticker.h"

#include "platform/uithread.h"

#include <condition_variable>

namespace platform {

using namespace std::chrono;

Ticker::Ticker(milliseconds dueTime, milliseconds period, std::function<void()> tick)
{
    // The callable is shared so that a posted tick keeps it alive even when it destroys the
    // Ticker.
    const auto deliver = [shared = std::make_shared<std::function<void()>>(std::move(tick)),
                          alive = m_alive] {
        if (*alive)
            (*shared)();
    };
    m_thread =
        std::jthread([deliver, period, due = steady_clock::now() + dueTime](std::stop_token stop) mutable {
            std::mutex mutex;
            std::unique_lock lock(mutex);
            std::condition_variable_any sleep;
            do {
                if (sleep.wait_until(lock, stop, due, [&] { return stop.stop_requested(); }))
                    return;
                postToUi(deliver);
                due += period;
            } while (period > 0ms);
        });
}

Ticker::~Ticker()
{
    *m_alive = false;
}

} // namespace platform
