/*
 * Judges one reading of the free disk space at a time. Below the higher limit it warns; below the
 * lower one it counts, and the third low reading stops all tests. The members carry the count, the
 * stop and the last query's failure over to the next reading, so that events are logged on a
 * change and not at each beat.
 */
#include "frontend/status/timers/diskwatch.h"

#include "frontend/startup/engine/events.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/remote/shelllink.h"
#include "frontend/startup/state/mainwindow.h"
#include "frontend/status/shutdown/stopsweep.h"
#include "frontend/status/timers/steps.h"
#include "platform/time/datetime.h"

namespace frontend {
namespace {

// 6,144,000 bytes; the lower limit is 5,120,000. A reading in between shows the warning but also
// resets the count and ends a stop.
constexpr quint64 warningBytes = 6000 * 1024;
constexpr quint64 leastBytes = 5000 * 1024;
constexpr int lowReadingsToShutDown = 3;
constexpr int diskNotReady = 71; // an error number
enum Event { DiskFull = 63, DiskRestored = 64 };

} // namespace

void DiskWatch::judge(const Result<quint64> &freeBytes)
{
    const bool failedBefore = std::exchange(m_queryFails, !freeBytes);
    if (!freeBytes) {
        mainWindow().showStatus("The free disk space is unknown. " + freeBytes.error());
        // The message is shown at each failure, the event logged at the first of a row.
        if (!failedBefore)
            reportBranchError(diskNotReady, Routine::HeartbeatTimer, HeartbeatStep::DiskQuery);
        return;
    }
    if (*freeBytes < warningBytes)
        mainWindow().showStatus("WARNING- Hard Drive is has less than 6 mb of free space !!!");

    if (*freeBytes >= leastBytes) {
        m_lowReadings = 0;
        if (!std::exchange(m_hasShutDown, false))
            return;
        RaiseShellAlarm(ShellAlarm::DiskRestored);
        mainWindow().showStatus("Hard drive space restored. Testing can be resumed.");
        reportEvent({.type = 0, .code = DiskRestored});
    } else if (!m_hasShutDown && ++m_lowReadings >= lowReadingsToShutDown) {
        stopSweep(emergencyRule);
        postAlert(platform::dateTimeText(platform::now())
                  + "\nThe disk was full: all tests were suspended. Make room, then resume them.");
        mainWindow().showStatus("Testing Shutdown due to Full Hard Drive, less than 5mb!!!");
        RaiseShellAlarm(ShellAlarm::DiskFull);
        reportEvent({.type = 0, .code = DiskFull});
        // Set last: if a step above throws, the next low reading tries the whole stop again.
        m_hasShutDown = true;
    }
}

} // namespace frontend
