#pragma once

#include <QtGlobal>

#include <chrono>
#include <functional>
#include <memory>
#include <thread>

namespace platform {

// Ticks on the UI thread for as long as it lives, first after `dueTime`, then every `period` without drift
// (only once with a period of 0). Unlike QTimer's, its ticks are never merged: those that fell due while the
// thread was busy follow back to back, and one that falls due while `tick` processes events enters it again.
// Destroyed on the UI thread, also from within `tick`; ticks still queued are dropped.
class Ticker
{
public:
    Ticker(std::chrono::milliseconds dueTime, std::chrono::milliseconds period, std::function<void()> tick);
    ~Ticker();
    Q_DISABLE_COPY_MOVE(Ticker)

private:
    std::shared_ptr<bool> m_alive = std::make_shared<bool>(true);
    std::jthread m_thread;
};

} // namespace platform
