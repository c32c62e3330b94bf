#pragma once

#include "engine/base/unit.h"
#include "platform/time/datetime.h"
#include "platform/time/moment.h"

#include <QString>

#include <atomic>

namespace engine::base {

namespace EventType {
enum : int { Fatal = 0, Normal = 1, Reserved = 2, Procedure = 5, Audit = 6, Operation = 7 };
}

// Name what the event has, and give its code a name where it is reported:
// ReportSysEvent({.SysEventType = EventType::Normal, .SysEventID = boardLostEvent, .Brd = board}).
struct SysEvent {
    qint32 SysEventType = EventType::Fatal;
    qint32 SysEventID = 0;
    QString UserID; // a short text; the log keeps 20 characters
    platform::DateTime Time1 = platform::now();
    platform::DateTime Time2 = 0;
    qint32 P1 = 0, P2 = 0, P3 = 0;
    qint32 Brd = -1;
    qint32 Chan = -1;
    QString WinErrorStr;         // free text for WinEvent.txt
    bool DisplayedEvent = false; // keep it for NextRecentSysEventText
    // Too many events shut the tester down, since it fails. What others can cause as often as they like says
    // nothing about that.
    bool isCausedOutside = false;
};

// Never fails for its caller, at any time.
void ReportSysEvent(const SysEvent &event) noexcept;

// The text of the oldest displayed event that is waiting, or of the newest; empty when there is none.
QString NextRecentSysEventText();
QString newestSysEventText();

// Counts the tester's own events of types 0, 1 and 6, each code once a second. The audit sets it back to 0.
std::atomic<qint32> &SysEventCounter();

Unit &sysEventsUnit();

} // namespace engine::base
