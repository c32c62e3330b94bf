/*
 * Drives a channel from a remote client as a programmable source. A set point is stored, compiled
 * into one step of the channel's loaded procedure, written to the board, and reached by forcing
 * the channel into that step. wantedStep holds what the channel should run and onBoard what its
 * board was last given; comparing the two decides whether something has to be sent. InitDirectMode
 * must come first, since it sizes the array that the entry points test for the channel.
 * RestoreDirectModeSetPoint later delivers what was refused or got lost, and the watchdog stops
 * channels whose client has gone silent.
 */
#include "engine/remote/direct/directmode.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/memory.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/wire/boardtable.h"
#include "engine/remote/events.h"
#include "engine/remote/requests/commands/startscope.h"
#include "engine/remote/requests/exchange.h"
#include "engine/remote/server/settings.h"
#include "engine/start/board/boardmemory.h"
#include "engine/start/events.h"
#include "engine/start/preparation/channeltarget.h"
#include "platform/bytes.h"
#include "platform/oneof.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/procedures/compiled.h"
#include "records/remote/commands.h"
#include "records/runningstep.h"
#include "records/status.h"

#include <QScopedValueRollback>

namespace engine::remote {
namespace {

using base::shared;
using records::ChannelState;
using records::dlAlgParam;
using enum SetPointResult;

// In ticks of the board.
constexpr qint64 shortestInterval = 10, repeatInterval = 100, restoreInterval = 50, firstRest = 100;

// LastSetTime counts in the channel's test time and LastPingTime in milliseconds of the computer's
// tick count, so the two must never be compared with each other.
struct TDirectData {
    bool Active = false;                  // its client drives it, in this run of the program
    std::optional<SetPoint> LastSetPoint; // also one that was refused
    records::ClientsStep onBoard{};       // as last written
    qint64 LastSetTime = 0;               // the test time at that, or 0 since the board was loaded
    quint64 LastPingTime = 0;
    bool isBeingSet = false; // the step supervision runs in the pauses
};

struct State {
    base::Array<TDirectData> channels; // empty on a system without direct mode
    quint64 watchdogMs = 0;            // 0: none
};

constinit UnitOf<State> state;

bool isFinite(const SetPoint &point)
{
    // Infinite or NaN values must be caught here, because the range comparisons and clamps further
    // on don't sort them out reliably.
    return areFinite({point.Current, point.Voltage, point.Power, point.Resistance});
}

int presentStep(int channel)
{
    // The status counts steps from 0, the procedure from 1.
    return shared().status[channel].Step + 1;
}

qint64 ticksSinceSet(int channel)
{
    // With LastSetTime at 0 this is the whole test time, so a channel whose board was just loaded
    // is treated as if it had been set at the start of its test.
    return shared().status[channel].test_time - state->channels[channel].LastSetTime;
}

// Also while nobody is heard who drives it.
bool isInDirectMode(int channel)
{
    // The array is asked first: it is empty where direct mode isn't supported, and a stored flag
    // alone must not lead to an access into it.
    return state->channels.has(channel)
           && (shared().positions[channel].PendingFlags & records::directModeFlag);
}

// To which the last set point brings the channel, maybe only in the next run of the program.
records::ClientsStep &wantedStep(int channel)
{
    return base::runningStep(channel).procedure.ofClient;
}

bool isOnBoard(int channel)
{
    // Two blank records also compare as equal. A wanted step of 0, which means that nothing is
    // compiled, therefore has to be tested separately.
    return platform::bytesOf(state->channels[channel].onBoard) == platform::bytesOf(wantedStep(channel));
}

// One that was stopped reads as active until its board tells of that.
bool takesSetPoints(int channel)
{
    return shared().positions[channel].Stat == ChannelState::Active && !link::mustStand(channel);
}

std::optional<SetPointResult> refusalOf(int channel)
{
    // Whether the channel runs is checked before the timing. An idle channel answers NotRunning if
    // its client drives it in this run of the program, otherwise NotInDirectMode.
    if (!takesSetPoints(channel))
        return state->channels[channel].Active ? NotRunning : NotInDirectMode;
    // After a set point at tick 500, another one at 510 is still too soon and one at 511 passes.
    if (ticksSinceSet(channel) <= shortestInterval)
        return TooSoon;
    return presentStep(channel) == 1 ? std::optional(InFirstStep) : std::nullopt;
}

bool isUsable(int channel, const SetPoint &point)
{
    // The letters come from the loaded procedure, not from the point, since a power or resistance
    // that the procedure lacks can't limit the current.
    return isFinite(point) && isCurrentClear(start::compileTarget(channel), point, limitsOfLoaded(channel));
}

// Without effect while the procedure isn't loaded.
void compileLastSetPoint(int channel)
{
    // LastSetPoint must hold a value here, as it is dereferenced unchecked. A point that can't be
    // used is replaced by a rest, so the channel goes to the rest step instead of keeping its
    // former current.
    constexpr SetPoint rest{.ChMode = records::remote::directRest};
    const SetPoint &last = *state->channels[channel].LastSetPoint;
    const SetPoint point = isUsable(channel, last) ? last : rest;
    const int step = DirectModeOpStep(point);
    // Cleared before the step is looked up, so that a failure leaves step 0 and no one sends the
    // values of an earlier set point.
    wantedStep(channel) = {};
    dlAlgParam compiled{};
    if (base::GetCompiledStep(channel, step - 1, compiled) != 0)
        return;
    compiled = withSetPoint(compiled, start::compileTarget(channel), point, limitsOfLoaded(channel));
    wantedStep(channel) = {
        .compiled = platform::valueAt<decltype(records::ClientsStep::compiled)>(platform::bytesOf(compiled)),
        .step = records::u8(step)};
}

bool writeSteps(int channel, int first, QByteArrayView compiled)
{
    // Steps lie one after another on the board, counted from 1: step 7 begins six records behind
    // the first.
    const auto address = quint16(start::firstStepAddress + sizeof(dlAlgParam) * (first - 1));
    // Forgotten before the write, because after a failed one the board's content is unknown. A
    // later isOnBoard is then false and the step is sent again.
    state->channels[channel].onBoard = {};
    const bool isWritten = base::guarded(
        Place::DirectMode, [&] { return link::SendChannelDataSegments(channel, compiled, address, 0.02f); });
    // This holds only if the bytes just sent include the wanted step, which both callers see to.
    if (isWritten)
        state->channels[channel].onBoard = wantedStep(channel);
    return isWritten;
}

void forceInto(int channel, int step)
{
    constexpr int endedByRemote = 164;
    // The present step is read after this wait, as the channel may have moved on meanwhile.
    link::waitForBoardOf(channel, 0.01);
    ChForceStepFromToDLL(channel, presentStep(channel), step, endedByRemote, records::wordTrue);
}

SetPointResult sendSetPoint(int channel)
{
    TDirectData &data = state->channels[channel];
    const records::ClientsStep wanted = wantedStep(channel);
    const bool isThere = presentStep(channel) == wanted.step;
    // An identical set point is skipped up to 100 ticks after the last write. From tick 101 on it
    // is written again, even though nothing has changed.
    if (isThere && isOnBoard(channel) && ticksSinceSet(channel) <= repeatInterval)
        return Unchanged;

    // The pauses below let the step supervision run, which calls RestoreDirectModeSetPoint. The
    // flag makes that return at once, or it would start a second send within this one. The
    // rollback clears it on every way out.
    const QScopedValueRollback beingSet(data.isBeingSet, true);
    const qint64 now = shared().status[channel].test_time;
    // The step is written before the channel is forced into it, so that it never starts there with
    // the former values. A failed write leaves LastSetTime alone, and the next attempt isn't
    // refused as too soon because of it.
    if (wanted.step == 0 || !writeSteps(channel, wanted.step, platform::bytesOf(wanted.compiled)))
        return NotRunning;
    if (!isThere)
        forceInto(channel, wanted.step);
    // A rewrite counts from before its pause, or ten set points a second would be too many.
    data.LastSetTime = isThere ? now : shared().status[channel].test_time;
    return isThere ? Rewritten : Forced;
}

// Stored with the test, whose last set point would drive the cell for weeks if it were resumed unwatched.
void noteDirectMode(int channel, bool isActive)
{
    records::VBPositionData &position = shared().positions[channel];
    state->channels[channel].Active = isActive;
    if (isActive == bool(position.PendingFlags & records::directModeFlag))
        return;
    // The flag is known to differ at this point, so toggling it gives the wanted state. Position
    // data is published only on such a change.
    position.PendingFlags ^= records::directModeFlag;
    base::publishPosition(channel);
}

bool hasBoardJustBeenSet(int channel)
{
    for (int other = 0; other < state->channels.count(); ++other) {
        // Zero ticks means that the other channel was set at its present test time.
        if (other != channel && state->channels[other].Active && ticksSinceSet(other) == 0
            && shared().positions[other].Stat == ChannelState::Active
            && link::boardNumberOf(other) == link::boardNumberOf(channel))
            return true;
    }
    return false;
}

// What the board has had already also waits for its other channels.
bool mayBeSent(int channel, bool isKnown)
{
    // Repeating a known step waits for more than 50 ticks and for neighbours on the same board. A
    // new set point needs just over 10 ticks and a board that is ready.
    return isKnown ? ticksSinceSet(channel) > restoreInterval && !hasBoardJustBeenSet(channel)
                   : ticksSinceSet(channel) > shortestInterval && link::isReady(link::boardNumberOf(channel));
}

} // namespace

Unit &directModeUnit()
{
    return state;
}

bool takesLiveValues()
{
    return platform::isOneOf(base::settings().SystemType, 0, 6, 7);
}

void InitDirectMode()
{
    *state = {};
    // The array stays empty on other system types, which is what makes the entry points answer
    // WrongSystem or do nothing there.
    if (!takesLiveValues())
        return;
    state->channels.resize(std::size_t(base::channelCount()));
    // Seconds become milliseconds, 30 giving 30000. A negative setting counts as 0 and turns the
    // watchdog off.
    state->watchdogMs = 1000 * quint64(std::max(readWatchdogSeconds(), 0));
}

quint16 StartDirectMode(int channel, const QString &testName, const SetPoint &point,
                        const DirectReports &reports, const Client &client)
{
    // Refusals are tested from the cheapest to the costliest, and the procedure file is written
    // only when the channel is available and the numbers are usable.
    if (!state->channels.has(channel))
        return DirectStartRefusal::WrongSystem;
    const records::VBPositionData &position = shared().positions[channel];
    if (position.Stat != ChannelState::Available)
        return DirectStartRefusal::NotAvailable;
    if (!isFinite(point) || !areFinite({reports.DataTime, reports.DataV, reports.DataI}))
        return DirectStartRefusal::NoProcedure;
    const start::CompileTarget target = start::compileTarget(channel);
    // The procedure is about to be built from this very point, so the point's own letters serve as
    // the limits here.
    if (!isCurrentClear(target, point, DirectModeLimits(target, point)))
        return DirectStartRefusal::NoProcedure;
    // An exception while building gives the empty name, which is refused below like any other
    // failed build.
    const QString procedure = base::guarded(Place::DirectMode, QString(), [&] {
        return BuildDirectModeProcedure(channel, target, point, reports);
    });
    if (procedure.isEmpty())
        return DirectStartRefusal::NoProcedure;

    const StartResult result = startAlone(
        channel, {.CANpos = position.CANpos - 1, .Crate = 1, .PName = procedure, .TName = testName}, client);
    // Replaces the whole record, so nothing of an earlier test remains. The ping time starts now,
    // or the watchdog could stop the channel before the client's next request.
    state->channels[channel] = {.LastSetPoint = point, .LastPingTime = base::GetTickCount64ms()};
    // A start that was not accepted clears the flag and Active.
    noteDirectMode(channel, result == StartResult::Accepted);
    return wireCodeOf(result);
}

SetPointResult SetDirectModeSetPoint(int channel, const SetPoint &point)
{
    if (!state->channels.has(channel))
        return WrongSystem;
    if (!isInDirectMode(channel))
        return isFinite(point) ? NotInDirectMode : NoNumber;
    TDirectData &data = state->channels[channel];
    const std::optional<SetPointResult> refusal = refusalOf(channel);
    // No refusal also differs from NotInDirectMode. A test resumed after a restart of the program
    // therefore becomes active with the first set point it takes.
    data.Active |= refusal != NotInDirectMode;
    data.LastSetPoint = point;
    // Compiled even when refused. A set point that came too soon thus differs from what is on the
    // board, and RestoreDirectModeSetPoint sends it once the interval has passed.
    compileLastSetPoint(channel);
    const SetPointResult result = refusal ? *refusal : sendSetPoint(channel);
    // NoNumber replaces the result of a send when the channel was given a rest instead of the
    // point. With a refusal, a finite point keeps the refusal as its answer.
    return isFinite(point) && (refusal || isUsable(channel, point)) ? result : NoNumber;
}

void RestoreDirectModeSetPoint(int channel)
{
    constexpr int setPointRepeated = 538;
    if (!isInDirectMode(channel) || state->channels[channel].isBeingSet || !takesSetPoints(channel))
        return;
    const TDirectData &data = state->channels[channel];
    // After a start the point is only stored; it is compiled here if no step is wanted yet.
    if (wantedStep(channel).step == 0 && data.LastSetPoint)
        compileLastSetPoint(channel);
    const int step = presentStep(channel), wanted = wantedStep(channel).step;
    // It is sent again behind a load: a late reply may have passed for the answer to a write that got lost.
    const bool isKnown = isOnBoard(channel) && data.LastSetTime > 0;
    // Nothing is sent without a compiled step, when the channel already stands in the known step,
    // during the first 100 ticks of the test, or while the board has to wait.
    if (wanted == 0 || (step == wanted && isKnown) || shared().status[channel].test_time <= firstRest
        || !mayBeSent(channel, isKnown))
        return;
    const SetPointResult result = sendSetPoint(channel);
    // Reported only if the channel had left a step that its board already knew. Leaving the first
    // rest or delivering a new set point is normal and stays silent.
    if (isKnown && step > 1)
        start::reportChannelEvent(channel, setPointRepeated, int(result), step, wanted);
}

void noteDirectModeReloaded(int channel)
{
    if (!isInDirectMode(channel))
        return;
    TDirectData &data = state->channels[channel];
    // With 0 here RestoreDirectModeSetPoint no longer takes the step as known and sends it again.
    data.LastSetTime = 0;
    if (data.LastSetPoint)
        compileLastSetPoint(channel);
    const records::ClientsStep &wanted = wantedStep(channel);
    std::array<dlAlgParam, stepsBeforeEnd> steps{}; // in any of which the channel may stand
    for (int index = 0; index < stepsBeforeEnd; ++index) {
        base::GetCompiledStep(channel, index, steps[index]);
        steps[index].ILim = 0;
        if (index + 1 == wanted.step)
            steps[index] = platform::valueAt<dlAlgParam>(wanted.compiled);
    }
    // All ten steps go in one write from step 1. If no step is wanted, none matches above and each
    // keeps a current limit of 0.
    writeSteps(channel, 1, platform::bytesOf(steps));
}

void ClearDirectMode(int channel)
{
    if (state->channels.has(channel))
        noteDirectMode(channel, false);
}

void TouchDirectMode(int channel)
{
    if (state->channels.has(channel))
        state->channels[channel].LastPingTime = base::GetTickCount64ms();
}

void CheckDirectModeWatchdog(quint64 nowMs)
{
    for (int channel = 0; state->watchdogMs > 0 && channel < state->channels.count(); ++channel) {
        TDirectData &data = state->channels[channel];
        // The period is added to the ping rather than subtracted from the time, since a ping newer
        // than nowMs would wrap around in unsigned numbers. With 30000 ms and a ping at 100000,
        // the channel is overdue from 130001.
        if (!(shared().positions[channel].PendingFlags & records::directModeFlag)
            || nowMs <= data.LastPingTime + state->watchdogMs)
            continue;
        // Clearing Active makes this stop happen once per silence. Later passes act only if the
        // channel runs again without its client, and then the operator is told.
        const bool wasActive = std::exchange(data.Active, false);
        if (!wasActive && !link::runsOrWillRun(channel))
            continue;
        link::stopChannel(channel, link::Until::Resumed);
        reportStop(channel);
        if (!wasActive)
            base::ShowSafeMessage(
                QString("Channel %1 was stopped again: its test follows a remote client, which "
                        "is silent. Resume it from there, or reset it.")
                    .arg(base::shownNumber(channel)));
    }
}

} // namespace engine::remote
