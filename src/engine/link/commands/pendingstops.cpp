#include "engine/link/commands/pendingstops.h"

#include "boards/logging.h"
#include "boards/naming.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "records/channel.h"

#include <map>
#include <set>

namespace engine::link {
namespace {

constexpr int stopPlace = 480;
constexpr int safetyStopPlace = 510;
constexpr int safetyMarkOffset = 34;
constexpr int fastPulsesOffset = 35;

constexpr quint64 repeatIntervalMs = 250;
constexpr quint64 latestReplyMs = 2000;
constexpr quint64 longestStoppingMs = 5000;

struct PendingStop {
    bool forSafety = false;
    bool terminates = false;
    quint64 ordered = base::GetTickCount64ms();
    quint64 lastSent = 0;
    // A late status of a channel that was last seen standing may tell of the time before its start.
    quint64 statusCountsFrom = 0;
    bool answered = false;
    bool seenRunning = false; // since the last send
    bool operatorWasTold = false;
    int wishesBefore = 0; // that the channel stands
};

struct State {
    std::map<int, PendingStop> stops; // by channel
    std::map<int, Mode> modesBeforeBareStops;
    std::set<int> orderedToRun;
};

constinit UnitOf<State> state;

// Look again after each message: the stop may end, or the channel start anew, in its midst.
PendingStop *pendingStop(int channel)
{
    const auto entry = state->stops.find(channel);
    return entry != state->stops.end() ? &entry->second : nullptr;
}

bool owesAnswer(int board, bool (*isMeant)(const PendingStop &))
{
    return std::ranges::any_of(state->stops, [&](const auto &entry) {
        return !entry.second.answered && isMeant(entry.second) && boardNumberOf(entry.first) == board;
    });
}

// When many boards fall silent at once, as with their switch, nobody can wait for all of them. The stop goes
// out all the same, and is repeated as soon as the board is heard again.
RequestOptions optionsFor(int board)
{
    constexpr quint16 momentMs = 20;
    if (BoardLinkState(board) == LinkRecord::healthy)
        return {};
    const bool hasHadItsMoment =
        owesAnswer(board, [](const PendingStop &stop) { return stop.lastSent != 0; });
    return {.TimeOutMS = hasHadItsMoment ? quint16(0) : momentMs, .inHaste = true};
}

MsgType stopRequest(int channel, StopKind kind)
{
    MsgType message = channelRequest(channel, kind == StopKind::Terminate ? ChannelCommand::Terminate
                                                                          : ChannelCommand::Stop);
    if (kind == StopKind::SafetyStop)
        put<char>(message, safetyMarkOffset, 'S');
    else if (kind == StopKind::Stop && !hasWideBoards())
        put<quint8>(message, fastPulsesOffset,
                    base::settings().SystemType == 6 || (boardOf(channel).SWFlags & 1));
    return message;
}

bool transmit(int channel, StopKind kind)
{
    const int board = boardNumberOf(channel);
    return !hearsOnlyItsSetUp(board) // it drives no cell meanwhile
           && wasAnswered(SendBoardMessage(stopRequest(channel, kind), optionsFor(board)));
}

// What follows from a stop goes by the mode in which it met the channel, as if there had been no bare one.
void recallModeBeforeStop(int channel)
{
    records::VBchInfoType &status = base::shared().status[channel];
    status.RF1 = quint8((status.RF1 & ~records::modeCodeMask) | quint8(modeBeforeStop(channel)));
    state->modesBeforeBareStops.erase(channel);
}

// When a board doesn't answer, the operator is told only of the first of its channels.
void tellOperator(int channel, PendingStop &stop, const QString &whatHappened)
{
    const bool isKnown = !stop.answered && owesAnswer(boardNumberOf(channel), [](const PendingStop &each) {
        return each.operatorWasTold;
    });
    if (std::exchange(stop.operatorWasTold, true) || isKnown)
        return;
    const QString sentence = boards::boardWithAddress(boardNumberOf(channel))
                             + whatHappened.arg(base::shownNumber(channel))
                             + " The stop is repeated until the channel has stopped. Check the board.";
    base::reportFailure(stop.forSafety ? safetyStopPlace : stopPlace, sentence, channel);
    base::ShowSafeMessage(sentence);
}

bool mustRepeat(int channel, const PendingStop &stop)
{
    return ((stop.seenRunning && !isOfThePast(channel)) || !stop.answered)
           && base::GetTickCount64ms() - stop.lastSent >= repeatIntervalMs
           && isBoardRunning(boardNumberOf(channel));
}

void repeat(int channel, PendingStop &stop)
{
    qCInfo(lcBoardLink) << "The stop of channel" << base::shownNumber(channel) << "is sent again.";
    if (stop.seenRunning && stop.answered && base::GetTickCount64ms() - stop.ordered > longestStoppingMs)
        tellOperator(channel, stop, " has not carried out the stop of channel %1.");
    const auto kind = stop.forSafety ? StopKind::SafetyStop : StopKind::Stop;
    const bool answered =
        (!stop.terminates || transmit(channel, StopKind::Terminate)) && transmit(channel, kind);
    if (PendingStop *const sent = pendingStop(channel)) {
        sent->answered = answered;
        sent->lastSent = base::GetTickCount64ms();
        sent->seenRunning = false;
    }
}

} // namespace

Unit &pendingStopsUnit()
{
    return state;
}

void sendStop(int channel, StopKind kind)
{
    // The wait comes before anything is noted: a status that arrives while the board rests may end an earlier
    // stop.
    waitForTurn(boardNumberOf(channel), Request::Command);
    recallModeBeforeStop(channel);
    const bool wasRunning = runs(modeOf(base::shared().status[channel]));
    state->orderedToRun.erase(channel);
    const auto [entry, isNew] = state->stops.try_emplace(channel);
    entry->second.forSafety |= kind == StopKind::SafetyStop;
    entry->second.terminates |= kind == StopKind::Terminate;
    entry->second.wishesBefore = standstillWishes(channel);
    entry->second.statusCountsFrom = wasRunning ? 0 : base::GetTickCount64ms() + latestReplyMs;

    const bool answered = transmit(channel, kind);
    PendingStop *const stop = pendingStop(channel);
    if (!stop)
        return;
    // Whoever orders the stop again and again must not put its repetition off for ever.
    if (isNew || stop->answered)
        stop->lastSent = base::GetTickCount64ms();
    stop->answered = answered && (isNew || stop->answered);
    // Channels that stand still are stopped too, as a precaution; nobody needs to hear of those.
    if (!answered && wasRunning && !isBeingSetUp(boardNumberOf(channel)))
        tellOperator(channel, *stop,
                     " did not answer the stop of channel %1. Its channels may still be running.");
}

void sendBareStop(int channel)
{
    if (!state->modesBeforeBareStops.try_emplace(channel, modeOf(base::shared().status[channel])).second)
        return; // it has got one
    // Taken for answered, it is repeated only if the channel is seen running.
    state->stops.try_emplace(channel, PendingStop{.lastSent = base::GetTickCount64ms(),
                                                  .answered = true,
                                                  .wishesBefore = standstillWishes(channel)});
    transport().LanTransact(stopRequest(channel, StopKind::Stop), {.TimeOutMS = 0, .leavesAnswer = true});
}

Mode modeBeforeStop(int channel)
{
    const Mode told = modeOf(base::shared().status[channel]);
    const auto before = state->modesBeforeBareStops.find(channel);
    return told == Mode::Suspended && before != state->modesBeforeBareStops.end() ? before->second : told;
}

bool isStopPending(int channel)
{
    return state->stops.contains(channel);
}

bool hasAnsweredStop(int channel)
{
    const PendingStop *const stop = pendingStop(channel);
    return !stop || stop->answered;
}

void cancelPendingStop(int channel)
{
    state->orderedToRun.insert(channel);
    state->stops.erase(channel);
    state->modesBeforeBareStops.erase(channel);
}

bool wasOrderedToRun(int channel)
{
    return state->orderedToRun.contains(channel);
}

void cancelPendingTerminate(int channel)
{
    if (PendingStop *const stop = pendingStop(channel))
        stop->terminates = false;
}

void concludePendingStop(int channel)
{
    const auto entry = state->stops.find(channel);
    if (entry != state->stops.end() && entry->second.answered && !entry->second.seenRunning
        && entry->second.wishesBefore == standstillWishes(channel))
        state->stops.erase(entry);
}

void checkPendingStop(int channel, const records::VBchInfoType &reading, Outcome kindOfReading)
{
    const auto entry = state->stops.find(channel);
    if (entry == state->stops.end())
        return;
    PendingStop &stop = entry->second;
    stop.seenRunning = runs(modeOf(reading));
    // A data point may have waited on the board since an earlier stop.
    const bool hasStopped = !stop.seenRunning && kindOfReading == Outcome::Status
                            && base::GetTickCount64ms() >= stop.statusCountsFrom;
    if (hasStopped && (stop.answered || !stop.terminates))
        state->stops.erase(entry);
}

void repeatPendingStops(OfBoards boards)
{
    std::vector<int> due;
    for (const auto &[channel, stop] : state->stops) {
        if (mustRepeat(channel, stop) && (boards == OfBoards::All || isReady(boardNumberOf(channel))))
            due.push_back(channel);
    }
    for (const int channel : due) {
        waitForTurn(boardNumberOf(channel), Request::Command);
        // A status that came meanwhile may have ended the stop.
        if (PendingStop *const stop = pendingStop(channel); stop && mustRepeat(channel, *stop))
            repeat(channel, *stop);
    }
}

} // namespace engine::link
