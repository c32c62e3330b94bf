#include "engine/exec/supervision/status/waveformwatch.h"

#include "engine/api/link.h"
#include "engine/api/start.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/exec/supervision/cansignals.h"
#include "engine/exec/supervision/limits/canlimits.h"
#include "engine/exec/supervision/status/waveformrefill.h"
#include "engine/exec/supervision/statuswork.h"
#include "engine/link/commands/gotostep.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/parallelresistor.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/boardmemory.h"
#include "engine/start/compiler/target.h"
#include "engine/start/events.h"
#include "engine/start/waveform/counters.h"
#include "engine/start/waveform/waveformdata.h"
#include "engine/start/waveform/waveformstep.h"
#include "records/position.h"
#include "records/positionflags.h"

namespace engine::exec {
namespace {

using start::ChargeAndEnergy;
using start::WaveFormData;
using start::waveFormData;
namespace MarkerStep = start::MarkerStep;

constexpr int finishedStep = MarkerStep::Finished - 1; // as a board reports it

// Rounds share out the time for transfers. System type 2 has none.
bool hasTimeForTransfer(const Pass &pass)
{
    return pass.hasTimeForTransfer || base::settings().SystemType == 2;
}

// A stopped channel can't be sent to another step; its resume brings it here again.
bool isStopped(const Pass &pass)
{
    return link::isOneOf(pass.mode, link::Mode::Suspended, link::Mode::Problem, link::Mode::Idle)
           || pass.position.Stat == records::ChannelState::PowerFail || link::isStopPending(pass.channel);
}

void checkLevelTime(Pass &pass, WaveFormData &waveform)
{
    constexpr int overrunEvent = 10;
    const int step = pass.stepAtEntry;
    if (std::exchange(waveform.StepInWF, step) != step) {
        waveform.FirstStepTime = pass.status.step_time;
        return;
    }
    const bool isKnown = step >= 1 && step < start::ringSize && waveform.ring[step].duration > 0;
    if (base::settings().SystemType != 5 || !isKnown // it may be left from an earlier run of the program
        || pass.status.step_time - waveform.FirstStepTime <= waveform.ring[step].duration)
        return;
    waveform.FirstStepTime = pass.status.step_time; // one report is enough
    start::reportChannelEvent(pass.channel, {.SysEventType = base::EventType::Audit,
                                             .SysEventID = overrunEvent,
                                             .P1 = pass.position.WFReturnStep,
                                             .DisplayedEvent = true});
    base::showNextEvent();
    stopForSafety(pass, ProblemBit::WaveformOverrun);
}

// The board moves a channel only from the level that it plays, which a data point has left and a status may
// have left too. So this is repeated.
void leaveWhenAsked(const Pass &pass, WaveFormData &waveform)
{
    constexpr qint64 ticksBetweenTries = 10;
    const records::RunningStep &known = base::runningStep(pass.channel);
    const bool isForced = known.forcedTo != 0;
    if (!(waveform.LeaveStep || isForced) || !pass.FromStatus || pass.DataPoint || isStopped(pass)
        || pass.status.test_time - waveform.LastLeaveTestTime <= ticksBetweenTries)
        return;
    link::goToStep(pass.channel, {.from = pass.stepAtEntry + 1,
                                  .to = MarkerStep::Finished,
                                  .reason = isForced ? known.forcedCode : waveform.LeavingEScode});
    waveform.LastLeaveTestTime = pass.status.test_time;
}

// Whether the channel stands on the last marker with its procedure back on the board, which knows no such
// step.
bool standsBehindWaveform(const Pass &pass)
{
    const auto &rows = base::procRows(pass.channel).legacy;
    const int waveform = pass.position.WFReturnStep + 1;
    return !pass.runsWaveform() && pass.stepAtEntry == finishedStep && !rows.has(MarkerStep::Finished)
           && rows.has(waveform) && start::stepKindOf(rows[waveform]) == start::StepKind::Waveform;
}

ChargeAndEnergy magnitude(ChargeAndEnergy change)
{
    const ChargeAndEnergy negated = ChargeAndEnergy{} - change;
    return {(change.amp_ticks < 0 ? negated : change).amp_ticks,
            (qint16(change.watt_ticks.Hi) < 0 ? negated : change).watt_ticks};
}

} // namespace

bool leaveWaveform(int channel, int code, int to)
{
    if (!start::runsWaveform(channel))
        return false;
    if (to != link::behindWaveform) { // a stop or the program's end on the way there must not undo it
        records::RunningStep &known = base::runningStep(channel);
        known.forcedTo = quint8(to);
        known.forcedCode = quint8(code);
        base::storeRunningStep(channel);
        return true;
    }
    WaveFormData &waveform = waveFormData(channel);
    if (!std::exchange(waveform.LeaveStep, true))
        waveform.LeavingEScode = quint8(code); // its live limits hold until the board has left
    return true;
}

void trackWaveformStep(Pass &pass)
{
    if (pass.stepAtEntry >= finishedStep)
        return;
    WaveFormData &waveform = waveFormData(pass.channel);
    if (pass.WaveStep >= 0)
        checkLevelTime(pass, waveform);
    leaveWhenAsked(pass, waveform);
    pass.status.Step = pass.position.WFReturnStep;
}

// Where a board's memory can't be read, the first level goes on from the last data point. Returns whether
// that has yet to come.
bool leaveWhileCatchingUp(int channel)
{
    return !start::boardsAreVerified() && link::tellIfCatchingUp(link::boardNumberOf(channel));
}

// Waits until the channel is heard: by its last record, one that has left a waveform would still stand in
// front of it.
bool startWaveformIfDue(Pass &pass)
{
    bool &isStartDue = waveFormData(pass.channel).isStartDue;
    if (!isStartDue || !pass.data.isHeard || pass.data.ActiveStep.StepType != start::StepKind::Waveform
        || pass.data.Step != pass.status.Step || !hasTimeForTransfer(pass) || isStopped(pass)
        || awaitsCanSetPoint(pass.channel) || leaveWhileCatchingUp(pass.channel))
        return false;
    isStartDue = false;
    RefreshCanWaveformLimits(pass.channel);
    pass.hasTransferred = pass.EndFired = true;
    start::DownloadWaveformFromFile(pass.channel);
    return true;
}

// Waits some passes, so that the last data points can arrive.
void endWaveformWhenSettled(Pass &pass)
{
    constexpr int passesToWait = 4, highPowerPassesToWait = 16, highestCount = 1000;
    if (pass.WaveStep != finishedStep || pass.changes == 0)
        return;
    WaveFormData &waveform = waveFormData(pass.channel);
    const bool settled =
        waveform.TerminationCount > (link::isHighPowerSystem() ? highPowerPassesToWait : passesToWait);
    const bool hasPlayed = start::hasPlayed(pass.channel);
    if (!settled || isStopped(pass) || !hasTimeForTransfer(pass)
        || (!hasPlayed && leaveWhileCatchingUp(pass.channel))) {
        // After the start only a further status tells that the channel still stands here.
        if (hasPlayed || pass.FromStatus)
            waveform.TerminationCount = std::min(waveform.TerminationCount + 1, highestCount);
        return;
    }
    pass.hasTransferred = pass.EndFired = true;
    if (hasPlayed) {
        start::DownloadWaveformStep(pass.channel);
        pass.data.isStale = true; // a loop may lead to the same step again
    } else if (waveform.BlockNum != 0) {
        start::beginFirstLevel(pass.channel);
    } else {
        stopOrphan(pass.channel);
    }
    waveform.TerminationCount = 0;
    waveform.LastLeaveTestTime = 0;
}

// The time is stored while the channel stands, so that a later run of the program can resume it there.
void notePlayedTime(const Pass &pass, WaveFormData &waveform)
{
    const auto stepTime = qint64(pass.status.step_time);
    const bool isOfThisRun = waveform.BlockNum != 0;
    if (pass.stepAtEntry != waveform.LastStep)
        waveform.levelBegin = isOfThisRun ? std::optional(stepTime) : std::nullopt;
    waveform.levelPlayed = stepTime - waveform.levelBegin.value_or(stepTime);

    const bool stands = link::isOneOf(pass.mode, link::Mode::Suspended, link::Mode::Problem);
    const qint64 stored = stands ? waveform.levelPlayed : 0;
    if ((isOfThisRun || !stands)
        && std::exchange(base::runningStep(pass.channel).visit.levelPlayed, stored) != stored && stands)
        base::storeRunningStep(pass.channel);
}

// A resume goes on from this place.
void notePlaceInRing(const Pass &pass, WaveFormData &waveform)
{
    notePlayedTime(pass, waveform);
    if (pass.stepAtEntry < start::ringSize && !start::hasPlayed(pass.channel)) {
        pass.position.Flags |= records::waveformHasPlayedFlag;
        base::storePosition(pass.channel);
    }
    waveform.LastStep = pass.stepAtEntry;
    waveform.levelHasBegun = pass.status.test_time > waveform.resumedAt;
}

bool isNegative(ChargeAndEnergy sum)
{
    return sum.amp_ticks < 0 || qint16(sum.watt_ticks.Hi) < 0;
}

// A parallel resistor's share comes once a second, so a single change doesn't tell which way the charge goes.
void addDrainedCharge(const Pass &pass, WaveFormData &waveform, ChargeAndEnergy change)
{
    const ChargeAndEnergy charged = waveform.Chg + change, discharged = waveform.Dis - change;
    const bool fillsCell = !link::outweighsCharge(pass.channel, pass.status);
    if (isNegative(discharged) || (fillsCell && !isNegative(charged)))
        waveform.Chg = charged;
    else
        waveform.Dis = discharged;
}

// `change` is above 0 if the cell holds more.
void addToSums(const Pass &pass, WaveFormData &waveform, ChargeAndEnergy change)
{
    using enum link::Mode;
    const link::Mode mode = link::modeOf(pass.status);
    const bool charges = link::isOneOf(mode, Charge, PulseCharge, ScanCharge);
    if (charges && link::hasParallelResistor(pass.channel))
        return addDrainedCharge(pass, waveform, change);
    // A channel that stands still no longer tells which way its current went.
    const bool standsStill = link::isOneOf(mode, Suspended, Problem, Rest);
    if (charges || (standsStill && change.amp_ticks > 0))
        waveform.Chg = waveform.Chg + magnitude(change);
    else if (standsStill || link::isOneOf(mode, Discharge, PulseDischarge))
        waveform.Dis = waveform.Dis + magnitude(change);
}

void sumWaveformCounters(Pass &pass)
{
    WaveFormData &waveform = waveFormData(pass.channel);
    const ChargeAndEnergy now = start::countersOf(pass.status);
    // Counters without the zero point are from before the start, or the board was reset and the resume will
    // give it its counters back.
    if (!hasZeroPoint(now))
        return start::showSums(pass.status, waveform.Chg, waveform.Dis);
    notePlaceInRing(pass, waveform);

    addToSums(pass, waveform,
              link::countedByWaveform(pass.channel, withoutZeroPoint(now) - withoutZeroPoint(waveform.Last)));
    waveform.Last = now;
    start::showSums(pass.status, waveform.Chg, waveform.Dis);
}

// Sends the channel on from the end of a waveform, if its board has missed the way out while it was out of
// reach, or the program ended before it.
void leaveWaveformIfDue(Pass &pass)
{
    if (!standsBehindWaveform(pass) || pass.mode == link::Mode::EndOfProcedure || isStopped(pass))
        return;
    int &laterStatuses = waveFormData(pass.channel).TerminationCount;
    if (pass.FromStatus) {
        laterStatuses += !pass.DataPoint;
    } else if (std::exchange(laterStatuses, 0) > 0) {
        start::goOnBehindWaveform(pass.channel);
        pass.EndFired = true;
    }
}

} // namespace engine::exec
