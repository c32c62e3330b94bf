/*
 * Opens the link to the CAN gateways, watches it and stops tests whose signals fail. StartCAN
 * starts a timer whose ticks run supervise, which calls openLink until the gateways exist and from
 * then on tells the frame tables which positions have a test and saves steady signals with the
 * running steps. CheckCanPositions judges silence separately, counting from the first attempt to
 * open. All of it shares one State, of which only the message log is locked here, since gateway
 * threads write to it.
 */
#include "engine/devices/can/canlink.h"

#include "engine/api/devices.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/devices/can/profiles.h"
#include "engine/devices/can/statuswindow.h"
#include "engine/exec/supervision/cansignals.h"
#include "engine/link/commands/commands.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "engine/watchdogs/events.h"
#include "platform/time/clock.h"
#include "records/channelstate.h"
#include "records/holdstest.h"
#include "records/position.h"
#include "records/system.h"
#include "widgets/windows/windowslot.h"

#include <QTimer>

namespace engine::devices {
namespace {

using base::shared;
using records::ChannelState;

constexpr int supervisionPlace = 700, closePlace = 1090, showPlace = 1100;
constexpr int positionFailedEvent = 544;
constexpr std::chrono::milliseconds writePeriod{1000};
constexpr std::size_t mostMessages = 1000;

// How long a channel's steps have gone by CAN signals, apart from short breaks.
struct SignalUse {
    quint64 since = 0, last = 0;
};

struct State {
    CanTiming timing;
    // A deque, because growing at the end leaves existing tables in place: pointers from
    // canFramesOf stay valid, and a table with its mutex can't be moved.
    std::deque<FrameTable> tables; // profiles are loaded before the gateways exist

    std::mutex messagesMutex; // the gateways' threads add to them
    std::deque<CanLogLine> messages;
    // Goes on counting when messages are dropped or cleared, so numbers aren't used twice.
    qint64 messagesLogged = 0;

    std::optional<CanGateways> gateways;
    quint64 startAskedAt = 0;
    std::optional<quint64> startedAt;
    QString lastFailure;                 // to open it, which is tried again and again
    std::map<int, SignalUse> signalUses; // by channel

    std::unique_ptr<QTimer> Timer, WriteTimer;
    watchdogs::TickGuard supervisionGuard{supervisionPlace}, writeGuard{supervisionPlace};
    widgets::WindowSlot window;
};
constinit UnitOf<State> state;

// The subtraction is unsigned, so a time in the future would count as long past.
bool hasPassed(std::chrono::milliseconds time, quint64 since)
{
    return platform::tick64() - since >= quint64(time.count());
}

// With no boards the range is empty and the answer is true, which keeps the link from being
// opened.
bool AllBoardsLost()
{
    const auto states = link::GetBoardLinkStates();
    return std::ranges::all_of(std::span(states).first(std::size_t(link::boardCount())),
                               [](quint8 linkState) { return linkState == 0; });
}

// Positions count from 0 and CANpos from 1, so position 0 matches channels whose CANpos is 1.
bool anyChannelOn(int position, bool (*matches)(int channel))
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (shared().positions[channel].CANpos == position + 1 && matches(channel))
            return true;
    }
    return false;
}

bool isActive(int channel)
{
    return shared().positions[channel].Stat == ChannelState::Active;
}

std::deque<FrameTable> &frameTables()
{
    while (std::ssize(state->tables) < base::settings().CAN_Channels)
        state->tables.emplace_back();
    return state->tables;
}

// The timer keeps a reference to the guard, which therefore has to outlive it.
std::unique_ptr<QTimer> every(std::chrono::milliseconds period, watchdogs::TickGuard &guard, void (*work)())
{
    auto timer = std::make_unique<QTimer>();
    timer->callOnTimeout([&guard, work] { guard.run(work); });
    timer->start(period);
    return timer;
}

// A unit may sleep while no test needs it, and takes a moment to wake up.
bool giveSignalsTimeToCome(int channel)
{
    constexpr quint64 longestBreakMs = 60'000;
    const quint64 now = platform::tick64();
    // The first call for a channel starts both times at now, so the full silence time must pass
    // before a signal can be missed.
    SignalUse &use = state->signalUses.try_emplace(channel, now, now).first->second;
    // Calls 5 seconds apart keep the old start, but after a pause of 61 seconds the wait begins
    // again.
    if (now - use.last > longestBreakMs)
        use.since = now;
    use.last = now;
    return hasPassed(state->timing.silence, use.since);
}

QString missingSignalOf(int channel)
{
    const std::set<int> used = exec::canRequestsOf(channel);
    // Steps without CAN signals return before the use is recorded, so a long run of them counts as
    // a break.
    if (used.empty() || !giveSignalsTimeToCome(channel))
        return {};
    const int position = shared().positions[channel].CANpos - 1;
    // A set point signal that was never heard is reported ahead of one that has ceased.
    const QString unheard = unheardSignalAmong(exec::canSetPointRequestsOf(channel), position);
    return unheard.isEmpty() ? ceasedSignalAmong(used, position, state->timing.silence) : unheard;
}

// Keeps the signals that come steadily for the next run of the program, which hears only what still comes.
// Those that the step goes by come first.
void keepSteadySignals(int channel)
{
    // The caller has checked that the position has a table; it is used below without a test for
    // null.
    const int position = shared().positions[channel].CANpos - 1;
    auto &kept = base::runningStep(channel).procedure.signals;
    // The slots are cleared and filled anew, so the old entries are copied first to compare the
    // intervals with.
    const std::vector<records::SteadySignal> before(std::begin(kept), std::end(kept));
    std::size_t count = 0;
    std::ranges::fill(kept, records::SteadySignal{});
    for (const quint32 identifier : identifiersOf(exec::canRequestsOf(channel), position)) {
        const std::optional<quint64> interval = canFramesOf(position)->steadyInterval(identifier);
        // Once the slots are full, the remaining identifiers are left out.
        if (!interval || count == std::size(kept))
            continue;
        const auto known = std::ranges::find(before, identifier, &records::SteadySignal::identifier);
        // The interval of a signal is never quite the same.
        const bool isNews = known == before.end() || *interval > 2 * quint64(known->interval)
                            || 2 * *interval < known->interval;
        // At least 1, because an interval of 0 marks an empty slot for expectSteadySignals.
        kept[count++] = {identifier, isNews ? quint32(std::max<quint64>(*interval, 1)) : known->interval};
    }
}

void expectSteadySignals(int channel)
{
    FrameTable *frames = canFramesOf(shared().positions[channel].CANpos - 1);
    for (const records::SteadySignal &signal : base::runningStep(channel).procedure.signals) {
        if (frames && signal.interval > 0)
            frames->expect(signal.identifier, signal.interval, platform::tick64());
    }
}

// Even a link that can't be opened yet has started: its positions are silent, and their tests are stopped.
void openLink()
{
    // Only the first attempt sets the time. If each retry did, CheckCanPositions would never see
    // the silence time pass.
    state->startedAt = state->startedAt.value_or(platform::tick64());
    const Result<std::vector<CanSettings>> positions = LoadCANPositions();
    // Without positions there is nothing to supervise, so the retries end here.
    if (positions && positions->empty())
        return state->Timer->stop();

    const int port = base::settings().CAN_Port;
    // A failure to load the positions passes through and_then, so both kinds of failure are
    // handled below.
    Result<platform::UdpSocket> udp =
        positions.and_then([&](auto &) { return CanGateways::listenBehind(port); });
    if (!udp) {
        // Each tick tries again, so a failure is reported only when its text differs from the last
        // one.
        if (std::exchange(state->lastFailure, udp.error()) != udp.error())
            base::reportFailure(supervisionPlace, "The CAN gateways can't be heard. " + udp.error());
        return;
    }
    state->gateways.emplace(*positions, frameTables(), port, std::move(*udp), state->timing, logCanMessage);
    state->WriteTimer = every(writePeriod, state->writeGuard, WriteTimerTimer);
    // Done once the gateways exist, so that the wait for kept signals starts when they can be
    // heard.
    for (int channel = 0; channel < base::channelCount(); ++channel)
        expectSteadySignals(channel);
}

void supervise()
{
    // Also the retry: while openLink leaves the gateways empty, the next tick comes here again.
    if (!state->gateways && hasPassed(state->timing.startDelay, state->startAskedAt) && !AllBoardsLost())
        openLink();
    if (!state->gateways)
        return;
    state->gateways->AllBoardsLost = AllBoardsLost();
    // Set on each tick, as the filter of a table only refuses frames while its position has an
    // active channel.
    for (int position = 0; position < state->gateways->count(); ++position)
        canFramesOf(position)->setHasTest(anyChannelOn(position, isActive));
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (isActive(channel) && canFramesOf(shared().positions[channel].CANpos - 1))
            keepSteadySignals(channel);
    }
}

} // namespace

Unit &canLinkUnit()
{
    return state;
}

CanTiming &canTiming()
{
    return state->timing;
}

void StartCAN()
{
    // Before the gateways exist, another call replaces the timer and starts the delay anew.
    if (base::settings().CAN_Channels <= 0 || state->gateways)
        return;
    state->startAskedAt = platform::tick64();
    state->Timer = every(state->timing.tick, state->supervisionGuard, supervise);
}

CanGateways *canGateways()
{
    // Points into the optional, so it must not be kept beyond CloseCAN.
    return state->gateways ? &*state->gateways : nullptr;
}

FrameTable *canFramesOf(int position)
{
    return position >= 0 && position < base::settings().CAN_Channels ? &frameTables()[std::size_t(position)]
                                                                     : nullptr;
}

formats::CanData GetTCANRegData(int position, quint32 identifier)
{
    const FrameTable *table = canFramesOf(position);
    return table ? table->dataOf(identifier).value_or(formats::CanData{}) : formats::CanData{};
}

bool SendCANmessage(int position, const CanMessage &frame)
{
    return state->gateways && state->gateways->SendCANmessage(position, frame);
}

void forgetCanFrames()
{
    const auto holdsTest = [](int channel) { return records::holdsTest(shared().positions[channel]); };
    // Ends at the first position without a table, for which canFramesOf returns null.
    for (int position = 0; FrameTable *table = canFramesOf(position); ++position)
        table->forget(anyChannelOn(position, holdsTest));
}

void forgetSleepingPack(int channel)
{
    const int position = shared().positions[channel].CANpos - 1;
    FrameTable *frames = canFramesOf(position);
    // The channel must not be active yet, or it would itself count as a test on the position and
    // nothing would be forgotten. A gateway that is still heard keeps its data too.
    if (frames && state->gateways && !state->gateways->IsActive(position)
        && !anyChannelOn(position, isActive))
        frames->forgetUntilHeard(platform::tick64());
}

void CheckCanPositions()
{
    // Gateways get the silence time to be heard after the first attempt to open the link.
    if (!state->startedAt || !hasPassed(state->timing.silence, *state->startedAt))
        return;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        const int CANpos = shared().positions[channel].CANpos;
        if (!isActive(channel) || !canFramesOf(CANpos - 1) || link::hasBeenStopped(channel)) {
            // Dropping the use gives the channel's next run the full waiting time again.
            state->signalUses.erase(channel);
            continue;
        }
        // Without gateways each position counts as silent, so a link that can't be opened stops
        // its tests as well.
        const bool isHeard = state->gateways && state->gateways->IsActive(CANpos - 1);
        // Stays empty when the whole gateway is silent; a text names the one signal that is
        // missing.
        const QString missing = isHeard ? missingSignalOf(channel) : QString();
        if (isHeard && missing.isEmpty())
            continue;
        watchdogs::reportForChannel(channel, {.SysEventType = base::EventType::Normal,
                                              .SysEventID = positionFailedEvent,
                                              .P1 = CANpos,
                                              .WinErrorStr = missing});
        link::stopForSafety(channel, link::ProblemBit::CanPositionLost);
    }
}

void logCanMessage(const CanLogEntry &entry)
{
    const std::scoped_lock lock(state->messagesMutex);
    // The oldest line makes room: after 1001 messages the log holds numbers 2 to 1001.
    if (state->messages.size() == mostMessages)
        state->messages.pop_front();
    state->messages.push_back({++state->messagesLogged, platform::now(), entry});
}

std::vector<CanLogLine> canMessages()
{
    const std::scoped_lock lock(state->messagesMutex);
    // Copied under the lock, so the caller can read the lines while other threads add more.
    return {state->messages.begin(), state->messages.end()};
}

void clearCanMessages()
{
    const std::scoped_lock lock(state->messagesMutex);
    state->messages.clear();
}

extern "C" void CloseCAN()
{
    base::guarded(closePlace, [] {
        state->window.close();
        // The timers go before the gateways, since a later tick of supervise would open the link
        // again.
        state->Timer.reset();
        state->WriteTimer.reset();
        state->gateways.reset();
        // Without a start time CheckCanPositions does nothing, so closing the link isn't taken for
        // silence.
        state->startedAt.reset();
    });
}

extern "C" void ShowCAN()
{
    base::guarded(showPlace, [] {
        if (base::settings().CAN_Channels <= 0)
            return;
        if (state->gateways)
            state->window.open([] { return new TTvkCANForm; }, Qt::NonModal);
        else
            base::ShowSafeMessage("CAN is initializing, please wait...");
    });
}

} // namespace engine::devices
