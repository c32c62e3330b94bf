#include "engine/link/supervision/alarms.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/recordfiles.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/doors.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/readings/measurements.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/texts/namedbynumber.h"
#include "records/devices/chambertypes.h"
#include "records/position.h"
#include "records/sysevent.h"
#include "records/system.h"

#include <QScopedValueRollback>

#include <numeric>
#include <set>

namespace engine::link {
namespace {

using base::shared;
using records::ChannelState;

constexpr QStringView inputsFile = u"AlarmInputs.cfg"; // the channel, as in Counters
constexpr int alarmsPlace = 865;
constexpr int channelSuspendedEvent = 2;
constexpr int answersWithStatus = channelReplyKind + 1;               // as a link state
constexpr quint32 noSmokeBit = 1 << 24, interlockClosedBit = 2 << 24; // of the alarm channel's cycle
constexpr int badReadingsForAlarm = 5;
constexpr quint64 readingIsOldMs = 300; // the ticks take a reading every 200 ms
constexpr int secondsPerCountdownStep = 5;
constexpr quint64 repeatLockAfterMs = 1000;
constexpr quint64 longestSilenceMs = 10'000;
constexpr quint64 lookAtInputsEveryMs = 200, lookAtLimitsEveryMs = 10'000;

struct Counters {
    int badReadings = 0;
    Alarms due; // by that many bad readings in a row
    quint64 lastReadingMs = 0;
    Alarms shown;                    // in the window that waits for the operator
    Alarms reported;                 // since these inputs were last in order
    bool hasStopped = false;         // a test since then
    QList<int> faultyChambers;       // that have stopped a test since their fault began
    std::set<int> stoppedByChambers; // channels, until somebody resumes or clears them
    QString failedChambers;          // for the operator
    int countdownSeconds = 0;
    quint16 channelWithInputs = 0; // from 1: the alarm channel that has told of its inputs
    quint64 nextLockMs = 0;        // when to repeat a lock that the board has missed
    quint64 boardLostAtMs = 0;     // 0 when the alarm board answers
    bool isLossTold = false;
    bool isMeanwhile = false;
    quint64 nextInputsMs = 0, nextLimitsMs = 0;
    qint64 nextTurnOfOthers = 0;
};

constinit UnitOf<Counters> state;

int alarmBoard()
{
    return *shared().powerFailBoard;
}

// The alarm is dealt with inside a tick, so no other tick polls meanwhile. Hundreds of stops get two thirds
// of the time.
void letOthersGoOn()
{
    const qint64 start = platform::counter();
    if (start < state->nextTurnOfOthers)
        return;
    if (!state->isMeanwhile)
        WaitWithDoEvents(0.01);
    pollDueBoards();
    const qint64 end = platform::counter();
    state->nextTurnOfOthers = end + 2 * (end - start);
}

// Returns whether anything went on there.
bool suspendForAlarm(int channel)
{
    const bool isMeasured = shared().positions[channel].Stat == ChannelState::EDA;
    const bool wentOn = suspendWhatGoesOn(channel);
    if (wentOn && !isMeasured) {
        base::ReportSysEvent({.SysEventType = base::EventType::Operation,
                              .SysEventID = channelSuspendedEvent,
                              .Brd = boardNumberOf(channel),
                              .Chan = channel});
        letOthersGoOn();
    }
    return wentOn;
}

// In chambers up to this one.
std::vector<int> channelsAtFault(int lastChamber)
{
    std::vector<int> channels;
    for (int channel = 0; lastChamber > 0 && channel < base::channelCount(); ++channel) {
        const int chamber = shared().positions[channel].EVchamber;
        if (chamber >= 1 && chamber <= lastChamber && neighbours::devices().chamberReportsFault(chamber))
            channels.push_back(channel);
    }
    return channels;
}

// Whether the channel is suspended, also while its board has yet to tell so, and with an analyzer, which
// leaves the state as it is.
bool isSuspended(int channel)
{
    const ChannelState now = shared().positions[channel].Stat;
    return now == ChannelState::Suspended || (now != ChannelState::Completed && mustStand(channel));
}

QString textOfFailed(const std::set<qint64> &faulty, const std::set<qint64> &repaired)
{
    const auto named = [](const std::set<qint64> &chambers) {
        return platform::namedByNumber("chamber", {chambers.begin(), chambers.end()});
    };
    QStringList sentences;
    if (!faulty.empty())
        sentences << QString("Fault of %1. All tests there have been suspended.").arg(named(faulty));
    if (!repaired.empty())
        sentences << QString("The fault of %1 is over. Tests there wait to be resumed.").arg(named(repaired));
    return sentences.join(u'\n');
}

// Whether the board answers. Wide ones tell of their channels in replies of another kind.
bool isHeard(int board)
{
    const std::array links = GetBoardLinkStates();
    if (std::size_t(board) >= links.size())
        return false;
    return hasWideBoards() ? links[board] > LinkRecord::inLoader && links[board] != LinkRecord::neverAnswered
                           : links[board] == answersWithStatus;
}

bool alarmInputsAreKnown()
{
    return isHeard(alarmBoard()) && alarmBoard() != *shared().downloadBoard // which tells nothing new
           && shared().status.has(*shared().powerFailChannel);
}

quint16 alarmChannel()
{
    return quint16(*shared().powerFailChannel + 1);
}

// Not every wide board has these inputs.
bool areInputsSeen()
{
    return !hasWideBoards() || state->channelWithInputs == alarmChannel();
}

// A wide board with alarm inputs tells that one of them is in order; nothing else sets these bits. That is
// stored, since smoke behind an open door looks like a board without inputs. Returns whether there are any.
bool noteAlarmInputs(quint32 inputs)
{
    if (areInputsSeen())
        return true;
    if (!(inputs & (noSmokeBit | interlockClosedBit)))
        return false;
    const quint16 channel = state->channelWithInputs = alarmChannel();
    base::guarded(alarmsPlace, [&] {
        return base::updateRecords<quint16>(inputsFile, {0, 1},
                                            [&](int, quint16 &stored) { stored = channel; });
    });
    return true;
}

bool anyTestGoesOnElsewhere()
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (boardNumberOf(channel) != alarmBoard() && runsOrWillRun(channel))
            return true;
    }
    return false;
}

// To lose the alarm board is no alarm, but its exchange takes an hour, and the other boards' cells charge on.
void superviseAlarmBoard()
{
    const auto &boards = base::arrays().boardComms;
    if (!boards.has(alarmBoard()) || !boards[alarmBoard()].Failed) {
        state->boardLostAtMs = 0;
        state->isLossTold = false;
        return;
    }
    const quint64 now = base::GetTickCount64ms();
    if (state->boardLostAtMs == 0)
        state->boardLostAtMs = now;
    if (state->isLossTold || now - state->boardLostAtMs < longestSilenceMs || !areInputsSeen()
        || !anyTestGoesOnElsewhere())
        return;
    state->isLossTold = true;
    base::ReportSysEvent({.SysEventID = records::AlarmBoardLost,
                          .Brd = alarmBoard(),
                          .DisplayedEvent = true,
                          .isCausedOutside = true});
    base::showNextEvent();
}

// The countdown's first step finds the doors still locked and counts nothing, so that the whole time is
// waited.
void beginUnlocking()
{
    doors().countdownRunning = true;
    DoorUnlockCountdown(alarmBoard());
    doors().locked = false;
}

void lockDoors()
{
    if (base::GetTickCount64ms() < state->nextLockMs || !canMoveBolts(alarmBoard()))
        return;
    const bool isLocked = SendDoorLock(alarmBoard());
    doors() = {.locked = isLocked, .mayBeLocked = !isLocked};
    state->nextLockMs = isLocked ? 0 : base::GetTickCount64ms() + repeatLockAfterMs;
}

void reportAlarm(records::StandstillEvent event, int chamber = 0)
{
    base::ReportSysEvent({.SysEventID = event, .P1 = chamber, .isCausedOutside = true});
}

// The window waits for the operator, who may resume all without it. The log has each alarm that stops a test,
// but not each door that is opened to load cells.
void announce(bool Alarms::*alarm, records::StandstillEvent event, const QString &text)
{
    const bool isWindowOpen = neighbours::watchdogs().isAlarmUnacknowledged();
    if (!isWindowOpen)
        state->shown = {};
    const bool isShown = std::exchange(state->shown.*alarm, true);
    const bool isEvent = state->hasStopped || (event == records::SmokeDetected && !isShown);
    if (isEvent && !std::exchange(state->reported.*alarm, true))
        reportAlarm(event);
    if (isShown)
        return;
    neighbours::watchdogs().raiseAlarm(text);
    if (!isWindowOpen)
        beginUnlocking();
}

void announce(Alarms alarms)
{
    if (alarms.interlock)
        announce(&Alarms::interlock, records::InterlockOpen,
                 "               Interlock Alarm. All tests suspended!");
    if (alarms.smoke)
        announce(&Alarms::smoke, records::SmokeDetected,
                 "      Smoke Alarm " + platform::dateTimeText(platform::now()) + " All tests suspended!");
}

std::optional<Alarms> readInputs()
{
    if (!alarmInputsAreKnown())
        return {};
    const auto inputs = quint32(shared().status[*shared().powerFailChannel].cycle);
    if (!noteAlarmInputs(inputs))
        return {};
    return Alarms{.interlock = !(inputs & interlockClosedBit), .smoke = !(inputs & noSmokeBit)};
}

void count(Alarms reading)
{
    state->lastReadingMs = base::GetTickCount64ms();
    state->badReadings = reading.areAny() ? state->badReadings + 1 : 0;
    if (state->badReadings < badReadingsForAlarm)
        return;
    state->badReadings = 0;
    state->due.interlock |= reading.interlock;
    state->due.smoke |= reading.smoke;
}

// Tests that stand and wait for a resume come last, as do boards out of reach and one that is being set up:
// nobody else's stop waits for them, nor does the operator.
void suspendAll(Alarms alarms)
{
    std::vector<int> channels(base::channelCount());
    std::iota(channels.begin(), channels.end(), 0);
    const auto canWait = std::ranges::stable_partition(channels, [](int channel) {
        return !isOneOf(shared().positions[channel].Stat, ChannelState::PowerFail, ChannelState::Problem)
               && !mayRunOutOfReach(channel) && !hearsOnlyItsSetUp(boardNumberOf(channel));
    });
    stopAhead(inTurnsOfBoards(channels));
    const auto suspend = [](int channel) { state->hasStopped |= suspendForAlarm(channel); };
    std::for_each(channels.begin(), canWait.begin(), suspend);
    if (!canWait.empty())
        announce(alarms);
    std::ranges::for_each(canWait, suspend);
}

} // namespace

Unit &alarmsUnit()
{
    return state;
}

Result<void> LoadAlarmInputs()
{
    return base::readRecords<quint16>(inputsFile, 1,
                                      [](int, quint16 channel) { state->channelWithInputs = channel; });
}

Alarms superviseAlarmInputs()
{
    state->nextInputsMs = base::GetTickCount64ms() + lookAtInputsEveryMs;
    if (!base::settings().Interlock_Smoke_detect)
        return {};
    superviseAlarmBoard();
    if (const std::optional<Alarms> reading = readInputs()) {
        state->reported.interlock &= reading->interlock;
        state->reported.smoke &= reading->smoke;
        state->hasStopped &= reading->areAny();
        count(*reading);
    }
    const Alarms alarms = std::exchange(state->due, {});
    if (alarms.areAny()) {
        suspendAll(alarms);
        state->due = {}; // the operator may have resumed a test since it was counted
    }
    return alarms;
}

void countAlarmInputs()
{
    if (!base::settings().Interlock_Smoke_detect
        || base::GetTickCount64ms() - state->lastReadingMs < readingIsOldMs)
        return;
    if (const std::optional<Alarms> reading = readInputs())
        count(*reading);
}

void superviseMeanwhile()
{
    const quint64 now = base::GetTickCount64ms();
    if (now < state->nextInputsMs || state->isMeanwhile || isPolling() || !base::isBound())
        return;
    const QScopedValueRollback meanwhile(state->isMeanwhile, true);
    base::guarded(alarmsPlace, [] { announce(superviseAlarmInputs()); });
    base::guarded(alarmsPlace, superviseChamberFaults);
    if (now < state->nextLimitsMs)
        return;
    state->nextLimitsMs = now + lookAtLimitsEveryMs;
    base::guarded(alarmsPlace, [] { neighbours::watchdogs().ProcessSafeties(-1); });
}

void pollAndSupervise()
{
    pollDueBoards();
    superviseMeanwhile();
}

void forgetAlarmInputs()
{
    if (!base::settings().Interlock_Smoke_detect || !shared().status.has(*shared().powerFailChannel))
        return;
    records::VBchInfoType &status = shared().status[*shared().powerFailChannel];
    const quint32 inputs = areInputsSeen() ? noSmokeBit | interlockClosedBit : 0;
    status.cycle = (status.cycle & cycleMask) | qint32(inputs);
}

void superviseChamberFaults()
{
    const int chambers = records::chamberType(base::settings().Environmental_Chamber).faultsHeeded;
    const std::vector<int> atFault = channelsAtFault(chambers); // a fault may pass amid the stops
    stopAhead(inTurnsOfBoards(atFault));
    std::set<qint64> faulty, repaired;
    for (int channel = 0; chambers > 0 && channel < base::channelCount(); ++channel) {
        const int chamber = shared().positions[channel].EVchamber;
        const bool isWatched = chamber >= 1 && chamber <= chambers;
        const bool isFaulty = std::ranges::binary_search(atFault, channel);
        if (!isFaulty) {
            state->faultyChambers.removeAll(chamber);
        } else if (suspendForAlarm(channel)) {
            state->stoppedByChambers.insert(channel);
            if (!state->faultyChambers.contains(chamber)) {
                state->faultyChambers.append(chamber);
                reportAlarm(records::ChamberFaulty, chamber);
            }
        }
        if (!isWatched || !isSuspended(channel))
            state->stoppedByChambers.erase(channel);
        else if (isFaulty)
            faulty.insert(chamber);
        else if (state->stoppedByChambers.contains(channel))
            repaired.insert(chamber);
    }
    const QString text = textOfFailed(faulty, repaired);
    if (std::exchange(state->failedChambers, text) != text && !text.isEmpty())
        ShowStatusText(text);
}

QString failedChambersText()
{
    return state->failedChambers;
}

void superviseDoors(bool anyCellIsDriven, Alarms alarms)
{
    if (!base::settings().Interlock_Smoke_detect)
        return;
    if (!anyCellIsDriven && (doors().locked || doors().mayBeLocked)) {
        doors() = {.locked = true};
        beginUnlocking();
    } else if (anyCellIsDriven && !doors().locked) {
        lockDoors();
    }
    announce(alarms);
}

void DoorUnlockTimer()
{
    state->countdownSeconds = doors().countdownRunning ? state->countdownSeconds + 1 : 0;
    if (state->countdownSeconds == secondsPerCountdownStep || isUnlockingOverdue()) {
        state->countdownSeconds = 0;
        DoorUnlockCountdown(alarmBoard());
    }
}

} // namespace engine::link
