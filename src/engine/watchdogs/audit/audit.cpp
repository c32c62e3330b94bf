/*
 * Runs the engine's periodic checks from a timer of one second. Each tick measures the rate of
 * system events, takes one turn of a cycle of ten, and then does the checks that can't wait for a
 * turn, one of them for a single board at a time. Turn and board are kept between ticks, as are
 * the counts in ChannelAudit. InitAudit has to come first, since it gives ChannelAudit its
 * channels and starts the timer.
 */
#include "engine/watchdogs/audit/audit.h"

#include "engine/base/neighbours/devices.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/base/timing/maintimer.h"
#include "engine/base/timing/profiling.h"
#include "engine/watchdogs/audit/channelaudit.h"
#include "engine/watchdogs/audit/safeties.h"
#include "engine/watchdogs/events.h"
#include "records/system.h"

#include <QTimer>

namespace engine::watchdogs {
namespace {

using base::settings;

constexpr int auditPlace = 884;
enum ProfileSlot { SafetiesSlot = 73, TickSlot = 74 };
enum Event { SlowCycleEvent = 206, SlowBoardsEvent = 207, TooManyEventsEvent = 226 };
// Turns 6 to 10 have no work, so each check comes once in ten ticks, and limits counted in looks
// stand for ten times as many seconds.
enum Turn { Safeties = 1, FalseAvailable, IdleChannels, AutoResume, Devices, LastTurn = 10 };

constexpr quint64 shortestRateIntervalMs = 800;
constexpr quint64 slowCycleMs = 300;
constexpr quint64 slowBoardsMs = 100;

struct Audit {
    Audit() { timer.callOnTimeout(auditTick); }

    QTimer timer;
    TickGuard guard{auditPlace};
    int Brd = -1;
    int Count = Safeties;
    ChannelAudit channels;
    float SysEventsPerSec = 0;
    quint64 LastTimeMS = 0;
};

constinit UnitOf<Audit> state;

void CheckEventRate()
{
    const quint64 now = base::GetTickCount64ms();
    if (state->LastTimeMS == 0)
        state->LastTimeMS = now;
    // The first call finds 0 here and returns. The event counter is left alone until enough time
    // has passed, so no event is lost to a short interval.
    const quint64 elapsed = now - state->LastTimeMS;
    if (elapsed <= shortestRateIntervalMs)
        return;

    const int filter = settings().EventsRateFilter;
    const int threshold = settings().EventsRateThreshold;
    const double rate = 1000.0 / double(elapsed) * base::SysEventCounter().exchange(0);
    // A running average: with a filter of 4, an average of 10 and a new rate of 50, it moves by 40
    // / 4 to 20. The lower bound of 1 keeps a filter of 0 from dividing by zero.
    state->SysEventsPerSec += float((rate - state->SysEventsPerSec) / std::max(filter, 1));
    state->LastTimeMS = now;

    // Half an event per second gives 1800. The cap keeps the value within a qint32.
    const auto perHour = qint32(std::min(std::nearbyint(state->SysEventsPerSec * 3600.0), 2e9));
    if (filter <= 0 || threshold <= 0 || perHour < threshold)
        return;
    // Without its timer the audit can't ask for the shutdown a second time. The rest of this tick
    // still runs.
    state->timer.stop();
    *base::shared().engineRequests |= records::ShutDownAfterTooManyEvents;
    base::ReportSysEvent({.SysEventID = TooManyEventsEvent, .P1 = perHour, .P2 = threshold});
}

void takeTurn(int turn)
{
    switch (turn) {
    case Safeties: {
        const base::ProfileBracket bracket(SafetiesSlot);
        ProcessSafeties(-1);
        break;
    }
    case FalseAvailable:
        return state->channels.CheckFalseAvailable();
    case IdleChannels:
        return state->channels.CheckIdleChannels();
    case AutoResume:
        return state->channels.AutoResumeChannels();
    case Devices:
        neighbours::devices().CheckSmbCommunication();
        return neighbours::devices().CheckCanPositions();
    default:
        break;
    }
}

void tick()
{
    const base::ProfileBracket bracket(TickSlot);
    // Counts 1, 2 and so on to 10, where 10 % 10 + 1 leads back to 1. It moves on before the turn
    // is taken.
    const int turn = std::exchange(state->Count, state->Count % LastTurn + 1);
    CheckEventRate();
    // Begins at -1, so that the first tick looks at board 0.
    state->Brd = state->Brd + 1 < settings().Channel_Controller_Boards ? state->Brd + 1 : 0;

    const quint64 begun = base::GetTickCount64ms();
    takeTurn(turn);
    // Ends the timing of the turn and begins that of the checks below, so that a slow tick is
    // reported against the right half.
    const quint64 cycleDone = base::GetTickCount64ms();
    if (cycleDone - begun > slowCycleMs)
        base::ReportSysEvent({.SysEventID = SlowCycleEvent, .P1 = qint32(cycleDone - begun), .P2 = turn});

    CheckProblemSuspendsAll();
    state->channels.CheckStuckR950Ports(state->Brd);
    state->channels.stopSomeIdleChannels();
    if (const quint64 took = base::GetTickCount64ms() - cycleDone; took > slowBoardsMs)
        base::ReportSysEvent({.SysEventID = SlowBoardsEvent, .P1 = qint32(took)});
}

} // namespace

Unit &auditUnit()
{
    return state;
}

void InitAudit()
{
    state->Brd = -1;
    state->Count = Safeties;
    state->channels = ChannelAudit(base::channelCount());
    state->SysEventsPerSec = 0;
    state->LastTimeMS = 0;
    state->timer.start(std::chrono::seconds(1));
}

void auditTick()
{
    // A tick that is held back changes nothing, so its turn is put off and not skipped.
    if (!base::MainTimerHold() && base::isBound())
        state->guard.run(tick);
}

bool isResumeDueAfterProblem(int channel)
{
    return state->channels.willResume(channel);
}

void AuditRaiseFalseDataCount(int channel)
{
    state->channels.raiseFalseDataCount(channel);
}

} // namespace engine::watchdogs
