#pragma once

#include <QtGlobal>

#include <chrono>
#include <functional>
#include <memory>
#include <thread>

namespace platform {

// Ticks on the UI thread for as long as it lives, first after `dueTime`, then every `period` without drift
// (only once with a period of 0). Unlike QTimer's, its ticks are not merged: up to `maxBacklog` that fell due
// while the thread was busy follow one to each round of the event loop, and one that falls due while `tick`
// processes events enters it again.
// Destroyed on the UI thread, also from within `tick`; ticks still queued are dropped.
class Ticker
{
public:
    static constexpr int maxBacklog = 100;

    Ticker(std::chrono::milliseconds dueTime, std::chrono::milliseconds period, std::function<void()> tick);
    ~Ticker();
    Q_DISABLE_COPY_MOVE(Ticker)

private:
    struct Ticks;

    std::shared_ptr<Ticks> m_ticks;
    std::jthread m_thread;
};

// For a thread of its own. False, and at once, when the thread is to end.
bool sleepUnlessStopped(std::chrono::milliseconds time, const std::stop_token &stop);

} // namespace platform
