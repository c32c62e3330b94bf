/*
 * Adds a channel's number and board to system events before logging them, shows an event at once
 * when asked, and keeps an exception in a timer's work from ending the timer or flooding the log.
 */
#include "engine/watchdogs/events.h"

#include "engine/base/events/safemessage.h"
#include "engine/link/wire/boardtable.h"

namespace engine::watchdogs {
namespace {

constexpr int suspendedEvent = 2;
constexpr int tickFailedEvent = 101;

} // namespace

void reportForChannel(int channel, base::SysEvent event)
{
    event.Chan = channel;
    event.Brd = link::boardNumberOf(channel);
    base::ReportSysEvent(event);
}

void reportSuspended(int channel)
{
    reportForChannel(channel, {.SysEventType = EventType::Operation, .SysEventID = suspendedEvent});
}

void reportAndShow(base::SysEvent event)
{
    event.DisplayedEvent = true;
    base::ReportSysEvent(event);
    base::showNextEvent();
}

void TickGuard::run(const std::function<void()> &work) noexcept
{
    if (std::exchange(m_running, true))
        return;
    try {
        work();
        // Only a run without an exception re-arms the report: three failures in a row log one
        // event, but fail, succeed, fail logs two.
        m_failed = false;
    } catch (const std::exception &error) {
        if (!std::exchange(m_failed, true)) {
            base::ReportSysEvent(
                {.SysEventID = tickFailedEvent, .P1 = m_place, .P2 = m_place, .WinErrorStr = error.what()});
        }
    }
    m_running = false;
}

} // namespace engine::watchdogs
