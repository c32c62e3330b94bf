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

struct TDirectData {
    bool Active = false;
    int OpModeStep = 0;     // from 1
    qint64 LastSetTime = 0; // the test time of the last set point that reached the board
    dlAlgParam dlAlg{};     // as last written
    quint64 LastPingTime = 0;
    QString ModeLimits;
    SetPoint LastSetPoint{};
    bool isBeingSet = false; // the step supervision runs in the pauses
    bool mustRepeat = false; // the board has been loaded since
};

struct State {
    base::Array<TDirectData> channels; // empty on a system without direct mode
    quint64 watchdogMs = 0;            // 0: none
};

constinit UnitOf<State> state;

bool isFinite(const SetPoint &point)
{
    return areFinite({point.Current, point.Voltage, point.Power, point.Resistance});
}

int presentStep(int channel)
{
    return shared().status[channel].Step + 1;
}

qint64 ticksSinceSet(int channel)
{
    return shared().status[channel].test_time - state->channels[channel].LastSetTime;
}

std::optional<SetPointResult> refusalOf(int channel, bool restores)
{
    if (!state->channels.has(channel))
        return WrongSystem;
    if (!state->channels[channel].Active)
        return NotInDirectMode;
    if (shared().positions[channel].Stat != ChannelState::Active)
        return NotRunning;
    if (ticksSinceSet(channel) <= shortestInterval)
        return TooSoon;
    return presentStep(channel) == 1 && !restores ? std::optional(InFirstStep) : std::nullopt;
}

bool writeStep(int channel, int step, const dlAlgParam &compiled)
{
    const auto address = quint16(start::firstStepAddress + sizeof compiled * (step - 1));
    return base::guarded(Place::DirectMode, [&] {
        return link::SendChannelDataSegments(channel, platform::bytesOf(compiled), address, 0.02f);
    });
}

void forceInto(int channel, int step)
{
    constexpr int endedByRemote = 164;
    link::waitForBoardOf(channel, 0.01);
    ChForceStepFromToDLL(channel, presentStep(channel), step, endedByRemote, records::wordTrue);
}

SetPointResult apply(int channel, SetPoint point, bool restores)
{
    if (const std::optional<SetPointResult> refusal = refusalOf(channel, restores))
        return *refusal;
    TDirectData &data = state->channels[channel];
    const start::CompileTarget target = start::compileTarget(channel);
    if (!isCurrentClear(target, point, data.ModeLimits))
        return NoNumber;
    data.LastSetPoint = point;
    if (!restores)
        TouchDirectMode(channel);

    const int step = DirectModeOpStep(point);
    dlAlgParam compiled{};
    if (base::GetCompiledStep(channel, step - 1, compiled) != 0)
        return NotRunning;
    compiled = withSetPoint(compiled, target, point, data.ModeLimits);
    const bool isThere = presentStep(channel) == step;
    if (isThere && !data.mustRepeat && data.OpModeStep == step
        && platform::bytesOf(compiled) == platform::bytesOf(data.dlAlg)
        && ticksSinceSet(channel) <= repeatInterval)
        return Unchanged;

    const QScopedValueRollback beingSet(data.isBeingSet, true);
    const qint64 now = shared().status[channel].test_time;
    data.OpModeStep = step;
    if (!writeStep(channel, step, compiled))
        return NotRunning;
    data.dlAlg = compiled;
    // The test may be resumed in the next run of the program.
    base::runningStep(channel).procedure.ofClient = {
        .compiled = platform::valueAt<decltype(records::ClientsStep::compiled)>(platform::bytesOf(compiled)),
        .step = records::u8(step)};
    data.mustRepeat = false;
    if (!isThere)
        forceInto(channel, step);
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
    position.PendingFlags ^= records::directModeFlag;
    base::publishPosition(channel);
}

bool hasBoardJustBeenSet(int channel)
{
    for (int other = 0; other < state->channels.count(); ++other) {
        if (other != channel && state->channels[other].Active && ticksSinceSet(other) == 0
            && shared().positions[other].Stat == ChannelState::Active
            && link::boardNumberOf(other) == link::boardNumberOf(channel))
            return true;
    }
    return false;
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
    if (!takesLiveValues())
        return;
    state->channels.resize(std::size_t(base::channelCount()));
    state->watchdogMs = 1000 * quint64(std::max(readWatchdogSeconds(), 0));
}

quint16 StartDirectMode(int channel, const QString &testName, const SetPoint &point,
                        const DirectReports &reports, const Client &client)
{
    if (!state->channels.has(channel))
        return DirectStartRefusal::WrongSystem;
    const records::VBPositionData &position = shared().positions[channel];
    if (position.Stat != ChannelState::Available)
        return DirectStartRefusal::NotAvailable;
    if (!isFinite(point) || !areFinite({reports.DataTime, reports.DataV, reports.DataI}))
        return DirectStartRefusal::NoProcedure;
    const start::CompileTarget target = start::compileTarget(channel);
    const QString limits = DirectModeLimits(target, point);
    if (!isCurrentClear(target, point, limits))
        return DirectStartRefusal::NoProcedure;
    const QString procedure = base::guarded(Place::DirectMode, QString(), [&] {
        return BuildDirectModeProcedure(channel, target, point, reports);
    });
    if (procedure.isEmpty())
        return DirectStartRefusal::NoProcedure;

    const StartResult result = startAlone(
        channel, {.CANpos = position.CANpos - 1, .Crate = 1, .PName = procedure, .TName = testName}, client);
    state->channels[channel] = {.OpModeStep = DirectModeOpStep(point),
                                .LastPingTime = base::GetTickCount64ms(),
                                .ModeLimits = limits,
                                .LastSetPoint = point};
    noteDirectMode(channel, result == StartResult::Accepted);
    return wireCodeOf(result);
}

SetPointResult SetDirectModeSetPoint(int channel, const SetPoint &point)
{
    return isFinite(point) || !state->channels.has(channel) ? apply(channel, point, false) : NoNumber;
}

void RestoreDirectModeSetPoint(int channel)
{
    constexpr int setPointRepeated = 538;
    if (!state->channels.has(channel) || !state->channels[channel].Active)
        return;
    const TDirectData &data = state->channels[channel];
    const int step = presentStep(channel);
    if ((step == data.OpModeStep && !data.mustRepeat) || data.isBeingSet
        || ticksSinceSet(channel) <= restoreInterval || shared().status[channel].test_time <= firstRest
        || hasBoardJustBeenSet(channel))
        return;
    const SetPointResult result = apply(channel, data.LastSetPoint, true);
    if (data.LastSetTime > 0 && step > 1)
        start::reportChannelEvent(channel, setPointRepeated, int(result), step, data.OpModeStep);
}

void noteDirectModeReloaded(int channel)
{
    if (!state->channels.has(channel))
        return;
    state->channels[channel].mustRepeat = true;
    const bool followsClient = shared().positions[channel].PendingFlags & records::directModeFlag;
    const records::ClientsStep &last = base::runningStep(channel).procedure.ofClient;
    if (followsClient && last.step != 0) // the record may be from before the test
        writeStep(channel, last.step, platform::valueAt<dlAlgParam>(platform::bytesOf(last.compiled)));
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
        if (!(shared().positions[channel].PendingFlags & records::directModeFlag)
            || nowMs <= data.LastPingTime + state->watchdogMs)
            continue;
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
