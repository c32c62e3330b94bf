#pragma once

#include "engine/base/events/sysevents.h"

namespace engine::watchdogs {

namespace EventType = base::EventType;

// With the channel and its board.
void reportForChannel(int channel, base::SysEvent event);
void reportSuspended(int channel);

// Logs the event and shows its text, without waiting for the operator.
void reportAndShow(base::SysEvent event);

// A failure of a timer's work is system event 101, once until the work has gone well again: such events count
// towards the shutdown, and the next tick will most likely fail in the same way.
class TickGuard
{
public:
    explicit TickGuard(int place) : m_place(place) {}

    // Does nothing while it is already running, further up the stack.
    void run(const std::function<void()> &work) noexcept;

private:
    int m_place;
    bool m_running = false;
    bool m_failed = false;
};

} // namespace engine::watchdogs
