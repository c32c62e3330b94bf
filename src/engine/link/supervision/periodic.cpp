/*
 * Does the recurring work that the front end's calls drive, and watches whether those calls come
 * in time. UpdateTimer counts its calls and derives from the count which of three groups of tasks
 * are due. CheckActivity hands the clock's time to checkActivityAt, which compares the time since
 * the check before with the expected interval and reports a stall. Waits announced through
 * excuseWait are taken off. The count, the last check and the excused time share one unit's state.
 */
#include "engine/link/supervision/periodic.h"

#include "boards/logging.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/supervision/alarms.h"
#include "engine/link/supervision/chambers.h"
#include "engine/link/supervision/parallelresistor.h"
#include "engine/link/vocabulary.h"
#include "platform/processes/broadcast.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"
#include "records/devices/chambermode.h"
#include "records/position.h"
#include "records/system.h"

namespace engine::link {
namespace {

using base::settings;
using base::shared;

constexpr int timerPlace = 860, activityPlace = 880;
constexpr int timerSlot = 6;
// The seconds are counted in calls and not measured: they hold only if UpdateTimer is called every
// 100 ms.
constexpr int callsPerSecond = 10, callsPerRound = 10 * callsPerSecond;
constexpr int stallEvent = 69, stallProfiledEvent = 221, profiledOnRequestEvent = 225;
constexpr qint64 graceMs = 2000, graceWithSlowChamberMs = 5000;

struct Clocks {
    qint64 timerCalls = 0;
    // 0 until the first check, which therefore can't find a stall.
    quint64 lastActivity = 0;
    qint64 excusedMs = 0; // since then
};

constinit UnitOf<Clocks> state;

void ClearSmbPositionFlags()
{
    auto &boards = base::arrays().smbStatus;
    for (const records::VBPositionData &position : shared().positions) {
        // SMBbrd counts from 1 and the list from 0, so board 1 is entry 0. Positions that point
        // outside the list or the board are passed over.
        if (boards.has(position.SMBbrd - 1) && position.SMBpos < records::smbPositionsPerBoard)
            boards[position.SMBbrd - 1].Pos[position.SMBpos].DataSuspect = 0;
    }
}

void keepNotifierRunning()
{
    // A held lock means that the notifier is running. If it is not, each round tries again, and a
    // failed start is only logged.
    if (!settings().USE_TvkNotify || platform::InstanceLock::isHeld("TREVIK_NOTIFIER_MUTEX"))
        return;
    if (const auto started = platform::startMinimised("TvkNotify.exe"); !started)
        qCWarning(boards::lcBoardLink).noquote() << started.error();
}

void everyCall()
{
    neighbours::devices().SMB4Timer100msTick();
    RefreshAuxDigitalOutputs(false);
    ForceChamberSteps();
}

void everySecond()
{
    ClearSmbPositionFlags();
    IntegrateParallelR();
    platform::broadcast("TvkTest32WD", 0, 0);
    DoorUnlockTimer();
}

void everyTenSeconds()
{
    RefreshAuxDigitalOutputs(true);
    if (settings().Special_GUI == records::KelvoraGui)
        neighbours::dialogs().CheckKelvoraReports();
    keepNotifierRunning();
    neighbours::instruments().StartDHCP(false);
    if (isOneOf(+settings().SystemType, 6, 7))
        neighbours::devices().ProgramAuxBoards();
}

void writeProfile(int event)
{
    base::guarded(activityPlace, base::WriteProfileDataFile);
    base::ReportSysEvent({.SysEventID = event});
}

void reportStall(qint64 milliseconds)
{
    if (*shared().analyzerHeartbeat >= 1) // a download to the analyzer's board takes its time
        return;
    // The event carries whole seconds, cut off: 3500 ms are reported as 3. A stall longer than
    // ProfilingTime, which is in seconds, gets a second event along with the profile.
    base::ReportSysEvent({.SysEventID = stallEvent, .P1 = qint32(milliseconds / 1000)});
    if (milliseconds > settings().ProfilingTime * 1000)
        writeProfile(stallProfiledEvent);
}

} // namespace

Unit &periodicUnit()
{
    return state;
}

extern "C" void UpdateTimer()
{
    if (!base::isBound())
        return;
    const base::ProfileBracket bracket(timerSlot);
    // Uses the count before this call, so the very first call does only the work of every call.
    // The 11th call is the first to run everySecond, the 101st the first to run everyTenSeconds as
    // well.
    const qint64 callsBefore = state->timerCalls++;
    base::guarded(timerPlace, everyCall);
    if (callsBefore > 0 && callsBefore % callsPerSecond == 0)
        base::guarded(timerPlace, everySecond);
    if (callsBefore > 0 && callsBefore % callsPerRound == 0)
        base::guarded(timerPlace, everyTenSeconds);
}

bool checkActivityAt(quint64 now, qint32 expectedMs)
{
    // Both values are taken and renewed before anything can return. A call with an expectedMs of 0
    // or less thus restarts the measurement without judging the time that has passed.
    const quint64 last = std::exchange(state->lastActivity, now);
    const qint64 excused = std::exchange(state->excusedMs, 0);
    if (expectedMs <= 0)
        return true;
    if (base::takeProfilingRequest())
        writeProfile(profiledOnRequestEvent);
    const auto passed = qint64(now - last);
    const qint64 grace =
        settings().Environmental_Chamber == records::SlowChambers ? graceWithSlowChamberMs : graceMs;
    // With 1000 ms expected, 3500 passed and 400 excused, 2100 remain: a stall against the usual
    // grace of 2000, but none against the 5000 for slow chambers.
    const bool stalled = last != 0 && passed - excused - expectedMs > grace;
    if (stalled)
        reportStall(passed);
    // Comes after the profiles above have been written, so that the new sample belongs to the time
    // up to the next check.
    base::StartProfileSample();
    return !stalled;
}

void excuseWait(qint64 milliseconds)
{
    // Several waits between two checks add up. The next check takes the sum and sets it back to 0.
    state->excusedMs += milliseconds;
}

extern "C" qint16 CheckActivity(qint32 expectedMs)
{
    return records::wordBool(base::guarded(
        activityPlace, true, [&] { return checkActivityAt(base::GetTickCount64ms(), expectedMs); }));
}

extern "C" void VBInitComplete()
{
    base::guarded(timerPlace, [] {
        if (settings().Special_GUI == records::PelmarGui)
            neighbours::dialogs().StartPelmar();
        if (settings().SMB4_Boards)
            neighbours::devices().InitSMB4Link();
    });
}

} // namespace engine::link
