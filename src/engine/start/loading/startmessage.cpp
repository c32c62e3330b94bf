#include "engine/start/loading/startmessage.h"

#include "boards/naming.h"
#include "engine/api/link.h"
#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "engine/start/board/reload.h"
#include "engine/start/board/turns.h"
#include "engine/start/channel/reset.h"
#include "engine/start/channel/resumes.h"
#include "engine/start/channel/underway.h"
#include "engine/start/events.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/datafile.h"
#include "engine/start/files/section/initialdata.h"
#include "engine/start/files/storedprocedure.h"
#include "engine/start/loading/download.h"
#include "engine/start/preparation/voltagedivider.h"
#include "engine/start/request/confirmation.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/request/startflags.h"
#include "engine/start/request/stoppedtest.h"
#include "platform/texts/namedbynumber.h"
#include "platform/texts/text.h"
#include "records/positionext.h"
#include "records/vocabulary.h"

#include <QScopedValueRollback>

#include <map>
#include <set>

namespace engine::start {
namespace {

using namespace records;
using base::shared;

// A channel whose board is being loaded, and then is to get the start command.
struct DueStart {
    bool belongsToRunningTest = false;
    bool isOfClient = false;
    bool isBeingPrepared = false;
    bool leavesPause = false; // the channel is to go on behind the step that it pauses in
    quint64 repeatMs = 0;     // after a command without an answer, or whose answer may have been another's
    std::optional<qint32> standsAt; // the last record before a command that seems to be answered
    QStringList failures;           // of its loads, which the operator knows of
    std::shared_ptr<const StoppedTest> before;
    std::shared_ptr<const StoppedTest> betweenProcedures; // a running test that calls or returns
};

constexpr quint64 repeatAfterMs = 2000;
constexpr quint64 prepareAgainAfterMs = 5000;
// The window waits for the whole tick, which also polls, changes procedures and sends starts.
constexpr quint64 longestPieceMs = 50;

struct State {
    bool busy = false;   // a laboratory's own library may let events run in the polls of a load
    ChannelLoads loads;  // that are under way; between two calls only of running tests
    quint64 pauseMs = 0; // when those may pause
    std::map<int, DueStart> dueStarts;
    std::map<int, int> waitsSince; // the round in which a channel began to wait for its load
    int round = 0;
    std::map<int, quint64> preparedAgainAt; // running tests whose next procedure could not be prepared
    std::set<int> silentBoards;             // that the operator knows of, because running tests wait for them
};

constinit UnitOf<State> state;

// A start command that was answered is due again only when the board has had time to show whether its channel
// runs.
bool isAnyStartDue()
{
    const quint64 now = base::GetTickCount64ms();
    return std::ranges::any_of(state->dueStarts, [&](const auto &each) {
        return !each.second.standsAt || now >= each.second.repeatMs;
    });
}

bool isWaiting(int channel)
{
    return shared().positions[channel].Stat == ChannelState::Start
           && !neighbours::dialogs().ChanShown(channel);
}

bool continuesRunningTest(int channel)
{
    const VBPositionData &position = shared().positions[channel];
    return startFlagOf(position) == StartFlag::Restart || isLineDue(position);
}

// If the data file of a test that never began were archived, the next start under its name would be refused.
void removeFilesOfTestThatHasNotBegun(int channel)
{
    const bool isNew = startFlagOf(shared().positions[channel]) == StartFlag::NewTest;
    if (isNew && DataFile::ofChannel(channel).map(&DataFile::holdsNoTest).value_or(false))
        removeFiles(base::activeDataFolder(channel),
                    {platform::trimmedText(shared().positions[channel].DataFileName)});
    if (base::ActiveDataFileMask(channel).isEmpty())
        DeleteActiveProcedureCopies(channel);
}

// If HdrPtr stayed and this run ended while the data file is gone, the next one would wait for that file.
void storeWithoutTest(int channel)
{
    if (std::exchange(shared().positions[channel].HdrPtr, 0) != 0)
        base::storePosition(channel);
}

// An available channel that kept its user, its chamber or its place in a regime could not be started again.
void giveUp(int channel)
{
    if (continuesRunningTest(channel))
        link::terminateTest(channel, link::Afterwards::Available);
    else
        storeWithoutTest(channel);
    neighbours::devices().ReleaseEVChamber(channel);
    removeFilesOfTestThatHasNotBegun(channel);
    putTestAway(channel);
    base::guarded(Place::NewSentStartMsg, [&] { return RestoreVoltageDivider(channel); });
    base::publishState(channel, ChannelState::Available);
}

void tellOfCalledOffStarts(int failedChannel, const std::vector<qint64> &calledOff, bool isOfClient)
{
    const QString sentence =
        QString("Channel %1 was not started, nor %2 %3, which waited behind it.")
            .arg(QString::number(base::shownNumber(failedChannel)), calledOff.size() == 1 ? "was" : "were",
                 platform::namedByNumber("channel", calledOff));
    base::reportFailure(Place::NewSentStartMsg, sentence, failedChannel, isOfClient);
    tell(sentence);
}

// A running test that waits for its next procedure has nothing to do with the start that failed, nor has a
// test that was asked for while its board was being set up.
void abandonStart(int failedChannel, bool isOfClient)
{
    giveUp(failedChannel);
    std::vector<qint64> calledOff;
    bool someStillWait = false;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        const ChannelState now = shared().positions[channel].Stat;
        const auto due = state->dueStarts.find(channel);
        // One whose start command got no answer may run already.
        const bool isDue =
            due != state->dueStarts.end() && due->second.repeatMs == 0 && !due->second.belongsToRunningTest;
        if (now == ChannelState::Start
            && (channel < failedChannel || continuesRunningTest(channel)
                || link::hasYetToTakeTests(link::boardNumberOf(channel)))) {
            someStillWait = true;
        } else if (channel > failedChannel && (isDue || now == ChannelState::Start)) {
            if (isDue)
                state->dueStarts.erase(due);
            cancelPreparedStart(channel);
            calledOff.push_back(base::shownNumber(channel));
        } else if (channel > failedChannel && now == ChannelState::Selected) {
            base::publishState(channel, ChannelState::Available);
        }
    }
    *shared().startPending = wordBool(someStillWait || isAnyStartDue() || isAnyResumeDue());
    if (!calledOff.empty())
        tellOfCalledOffStarts(failedChannel, calledOff, isOfClient);
}

// A regime whose line can't be loaded is kept for a resume, since its other lines may be sound.
void suspendRegime(int channel)
{
    link::keepStanding(channel);
    base::publishState(channel, ChannelState::Suspended);
    base::ShowSafeMessage(
        QString("Line %1 of the regime on channel %2 could not be loaded. See to the cause, "
                "then resume the channel.")
            .arg(shared().positions[channel].RegimePos)
            .arg(base::shownNumber(channel)));
}

// For a change of a running test that failed before its board or its data file knew of it.
void goBack(int channel, const StoppedTest &test)
{
    dropPendingStart(channel);
    shared().positions[channel] = test.position;
    shared().positionExts[channel] = test.extension;
    keepProcedureCopy(channel, test.procedureCopy);
    link::keepStanding(channel); // it may have been stopped meanwhile, between two procedures
    base::publishState(channel, ChannelState::Suspended);
}

// For a running test whose next procedure could not be prepared: it has lost nothing, and its board stands.
void prepareAgainLater(int channel, const StoppedTest &test)
{
    const bool wasStopped = link::mustStand(channel); // meanwhile
    shared().positions[channel] = test.position;
    shared().positionExts[channel] = test.extension;
    if (wasStopped)
        link::keepStanding(channel);
    base::publishState(channel, ChannelState::Start);
    if (!willPrepareAgain(channel))
        base::ShowSafeMessage(
            QString("Channel %1 waits, because its next procedure could not be prepared. That is tried "
                    "again every few seconds: see to the cause.")
                .arg(base::shownNumber(channel)));
    state->preparedAgainAt[channel] = base::GetTickCount64ms() + prepareAgainAfterMs;
}

bool restsAfterFailure(int channel)
{
    const auto again = state->preparedAgainAt.find(channel);
    return again != state->preparedAgainAt.end() && base::GetTickCount64ms() < again->second;
}

// Where one channel is started at a time, a running test takes its turn with its next procedure.
bool takesTurns(int channel)
{
    return continuesRunningTest(channel) && !pendingStart(channel).before;
}

// A board that was reset answers too, but has to get its firmware and its tests first.
bool isBoardInReach(int channel)
{
    const int board = link::boardNumberOf(channel);
    return link::BoardLinkState(board) == link::LinkRecord::healthy && !BoardStatusFailed(board)
           && !link::hasYetToTakeTests(board);
}

// After a reset or a jump in mid-sweep it takes the analyzer a moment to let go.
bool isFree(int channel)
{
    return !neighbours::instruments().analyzerHasCell(channel) && !restsAfterFailure(channel)
           && !link::hasYetToTakeTests(link::boardNumberOf(channel))
           && !(continuesRunningTest(channel)
                && (!isBoardInReach(channel) || link::isCatchingUp(link::boardNumberOf(channel))))
           && !(takesTurns(channel) && link::isAnotherBeingStarted(channel));
}

std::vector<int> waitingChannels()
{
    std::vector<int> channels;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (isWaiting(channel))
            channels.push_back(channel);
    }
    return channels;
}

// In any other order, channels that call a subroutine again and again would hold up all behind them.
std::vector<int> longestWaitingFirst(std::vector<int> waiting)
{
    ++state->round;
    std::erase_if(state->waitsSince, [](const auto &each) { return !isWaiting(each.first); });
    for (const int channel : waiting)
        state->waitsSince.try_emplace(channel, state->round);
    std::ranges::stable_sort(waiting, {}, [](int channel) { return state->waitsSince.at(channel); });
    return waiting;
}

bool isBeingLoaded(int channel)
{
    return std::ranges::any_of(state->loads, [=](const auto &each) { return each.first == channel; });
}

// The channels whose loads can begin beside those that are under way.
std::vector<int> nextToLoad(const std::vector<int> &waiting)
{
    std::vector<int> next;
    for (const auto &[channel, load] : state->loads)
        next.push_back(channel);
    std::ranges::copy_if(waiting, std::back_inserter(next), isFree);
    next = nextInTurn(next);
    std::erase_if(next, isBeingLoaded);
    return next;
}

// The operator hears of a silent board once, not for each of its channels.
void tellOfSilentBoard(int board)
{
    if (state->silentBoards.insert(board).second)
        tell(boards::boardWithAddress(board)
             + " does not answer. The tests on it wait with their next procedures until it does. Check the "
               "board.");
}

// The operator hears each reason once: two of them may take turns for a whole night.
void tellOfRepeatedLoad(int channel, DueStart &start, const QString &failure)
{
    if (start.failures.contains(failure))
        return;
    start.failures << failure;
    tell(QString("The next procedure of channel %1 could not be loaded, which is tried again every few "
                 "seconds. %2")
             .arg(QString::number(base::shownNumber(channel)), failure));
}

// State Starting is stored only once the data file has the procedure, with the flag that its board may lack
// it: otherwise a crash would leave a half-loaded channel to be started.
bool beginLoad(int channel)
{
    return base::guarded(Place::NewSentStartMsg, false, [&] {
        state->waitsSince.erase(channel);
        state->dueStarts[channel] = {.belongsToRunningTest = continuesRunningTest(channel),
                                     .isOfClient = pendingStart(channel).isOfClient,
                                     .isBeingPrepared = true,
                                     .leavesPause =
                                         pendingStart(channel).kind == StartKind::SuspendModifyResume
                                         && !pendingStart(channel).isJump()
                                         && shared().status[channel].RF2 == StopReason::Paused,
                                     .before = pendingStart(channel).before};
        if (subroutineMoveOf(shared().positions[channel]) != SubroutineMove::None)
            state->dueStarts[channel].betweenProcedures = std::make_shared<const StoppedTest>(channel);
        else
            state->preparedAgainAt.erase(channel);
        if (!takesTurns(channel) && !link::FindOtherActiveChannel(channel)) {
            tell(QString("Channel %1 was not started, because another one is being started. "
                         "Start the channels of this system one after the other.")
                     .arg(base::shownNumber(channel)));
            return false;
        }
        base::publishState(channel, ChannelState::Starting, base::Stored::Later);
        link::stopChannel(channel, link::Until::NextStart, link::Outputs::Stay);
        // What the board still holds belongs before the new section of the data file. Behind it, the channel
        // would begin its next procedure in the step of the last one.
        if (continuesRunningTest(channel)
            && !(link::fetchDataPoints(channel) && link::hasAnsweredStop(channel))) {
            state->dueStarts.erase(channel);
            base::publishState(channel, ChannelState::Start);
        }
        return true;
    });
}

// Waits until the board tells of the new procedure: by the status before it, the test would be over already
// or would call once more.
void publishLoaded(int channel)
{
    constexpr int startCaller = 4;
    link::pollUntil(channel, startCaller, [](link::Mode mode) {
        return !link::isOneOf(mode, link::Mode::NeedsPc, link::Mode::EndOfProcedure, link::Mode::Problem);
    });
    base::publishPosition(channel);
}

void endLoad(int channel, bool isLoaded)
{
    if (!isLoaded) {
        const auto start = state->dueStarts.extract(channel);
        if (start && start.mapped().before)
            return goBack(channel, *start.mapped().before);
        if (start && start.mapped().betweenProcedures && !mustLoad(shared().positions[channel]))
            return prepareAgainLater(channel, *start.mapped().betweenProcedures);
        if (isLineDue(shared().positions[channel]))
            return suspendRegime(channel);
        return abandonStart(channel, start && start.mapped().isOfClient);
    }
    state->preparedAgainAt.erase(channel);
    if (!mustLoad(shared().positions[channel]))
        publishLoaded(channel);
}

bool isTimeToPause()
{
    return base::GetTickCount64ms() >= state->pauseMs;
}

bool isWanted(int channel)
{
    return state->dueStarts.contains(channel);
}

// Since the last call a channel may have been reset or changed in the midst of its load, or its board be
// about to get its tests back. What must still be loaded then is loaded anew.
void dropOutdatedLoads()
{
    std::erase_if(state->loads, [](const auto &each) {
        const int channel = each.first;
        const bool isChanged = shared().positions[channel].Stat == ChannelState::Start;
        const bool isOutdated = isChanged || !isWanted(channel) || !mustLoad(shared().positions[channel])
                                || link::hasYetToTakeTests(link::boardNumberOf(channel));
        if (isOutdated && !isChanged)
            dropPendingStart(channel);
        return isOutdated;
    });
}

// Loads the channel up to the first rest of its board. From then on the position of a running test tells that
// its board must be loaded, so nothing is lost if the program ends, or if somebody stops it, between two
// calls.
void prepare(int channel)
{
    auto load = std::make_unique<ChannelDownload>(channel);
    if (load->advance())
        state->loads.emplace_back(channel, std::move(load));
    else
        endLoad(channel, load->conclude());
}

void beginLoads(const std::vector<int> &channels)
{
    for (const int channel : channels) {
        // All this may have changed since the channel before this one began its load, or failed.
        if (!isFree(channel) || !isWaiting(channel) || (continuesRunningTest(channel) && isTimeToPause()))
            continue;
        if (!beginLoad(channel)) {
            endLoad(channel, false);
            break;
        }
        if (isWaiting(channel)) // until its board answers
            continue;
        state->silentBoards.erase(link::boardNumberOf(channel));
        prepare(channel);
    }
    std::erase_if(state->loads, [](const auto &each) { return !isWanted(each.first); });
}

// Hundreds of channels may call a subroutine at once, and the window stands still meanwhile. A resume waits
// until no board is half loaded.
void goOnWithLoads()
{
    loadInTurns(state->loads, endLoad, isWanted, [] {
        return isTimeToPause() && !canAnyResumeGoOn()
               && std::ranges::all_of(state->loads, [](const auto &each) {
                      return state->dueStarts.at(each.first).belongsToRunningTest;
                  });
    });
}

void loadNextChannels()
{
    const std::vector<int> waiting = waitingChannels();
    // Written before any wait: a start that is confirmed during one must not be forgotten.
    *shared().startPending = wordBool(!waiting.empty() || isAnyStartDue() || isAnyResumeDue());
    for (const int channel : waiting) {
        const int board = link::boardNumberOf(channel);
        if (!continuesRunningTest(channel))
            continue;
        if (link::BoardLinkState(board) == 0)
            tellOfSilentBoard(board);
        else
            link::tellIfCatchingUp(board);
    }
    beginLoads(nextToLoad(longestWaitingFirst(waiting)));
    goOnWithLoads();
}

// Asked in spite of an answer to the start command: that may have been a late reply to an earlier request.
bool hasBegun(int channel, const DueStart &start)
{
    const VBchInfoType &status = shared().status[channel];
    return start.standsAt && (link::runs(link::modeOf(status)) || status.Rec_Number > *start.standsAt);
}

// The change is stored, or the next run of the program could take the end of a regime's line for the one
// before, and as dealt with.
void expectNewEnd(int channel)
{
    VBPositionData &position = shared().positions[channel];
    if (!link::isEndDealtWith(position))
        return;
    link::setEndDealtWith(position, false);
    base::storePosition(channel);
}

// The channel stays Starting until its board tells that it runs, and gets the command again if it doesn't.
void sendStart(int channel, DueStart start)
{
    constexpr int started = 1;
    constexpr double restAfterStart = 0.05, restBeforeStep = 0.1;
    expectNewEnd(channel);
    const bool isDelayed = neighbours::devices().DelayResume(channel);
    const qint32 standsAt = shared().status[channel].Rec_Number;
    const bool runs = !isDelayed && link::startChannel(channel);
    if ((isDelayed || runs) && !start.standsAt)
        reportChannelEvent(channel, {.SysEventType = EventType::Operation, .SysEventID = started});
    if (runs)
        start.standsAt = standsAt;
    if (!isDelayed) {
        start.repeatMs = base::GetTickCount64ms() + repeatAfterMs;
        state->dueStarts[channel] = start;
    }
    base::publishPosition(channel);
    if (runs && start.leavesPause) {
        link::restBoard(link::boardNumberOf(channel), restBeforeStep);
        ChForceStepDLL(channel);
    }
    if (!boardsHoldOneStep())
        link::restBoard(link::boardNumberOf(channel), restAfterStart);
}

// A high-power channel needs a while for its relays and capacitors. While its board was down, another one may
// have taken its turn.
bool canRepeat(int channel, const DueStart &start)
{
    return base::GetTickCount64ms() >= start.repeatMs && isBoardInReach(channel) && T5STFLAG(channel) == 0
           && !link::isAnotherConnecting(channel);
}

// An operator may have stopped the channel since its last load, and the loss of its board have taken that
// state away.
void loadAgain(int channel, DueStart start)
{
    VBPositionData &position = shared().positions[channel];
    const bool isUntouched = link::isOneOf(position.Stat, ChannelState::Starting, ChannelState::Available);
    if (!isUntouched
        && !link::isOneOf(position.Stat, ChannelState::NoController, ChannelState::Suspended,
                          ChannelState::ShutDown, ChannelState::PowerFail)) {
        state->dueStarts.erase(channel);
        position.PendingFlags &= u8(~mustLoadFlag);
        base::storePosition(channel);
    }
    if (!isUntouched || !canRepeat(channel, start))
        return;
    base::publishState(channel, ChannelState::Starting, base::Stored::Later);
    const Result<void> loaded = ReloadChannelProcedure(channel).finish();
    const bool isLoaded = loaded.has_value();
    if (!isLoaded)
        tellOfRepeatedLoad(channel, start, loaded.error());
    start.standsAt.reset();
    start.repeatMs = isLoaded ? 0 : base::GetTickCount64ms() + repeatAfterMs;
    state->dueStarts[channel] = start;
    if (isLoaded) {
        position.PendingFlags &= u8(~mustLoadFlag);
        publishLoaded(channel);
    }
}

// The disk with the data file may come a while after the program. Returns whether the start has to wait for
// it.
bool deferWithoutDataFile(int channel)
{
    if (base::hasActiveDataFile(channel))
        return false;
    DueStart &start = state->dueStarts[channel];
    start.repeatMs = base::GetTickCount64ms() + repeatAfterMs; // a look at a disk that is away takes its time
    if (start.failures.isEmpty())
        tell(start.failures.emplace_back(
            QString("Channel %1 does not start without its data file. Check the data folder.")
                .arg(base::shownNumber(channel))));
    return true;
}

// New tests start in the order of their channels, whichever board was loaded first.
void sendDueStarts()
{
    constexpr quint64 longestMs = 300;
    const quint64 begin = base::GetTickCount64ms();
    const std::vector<int> waiting = waitingChannels();
    const auto firstWaiting = std::ranges::find_if(
        waiting, [](int channel) { return isFree(channel) && !continuesRunningTest(channel); });
    const int firstHeld = firstWaiting == waiting.end() ? base::channelCount() : *firstWaiting;
    for (const auto &[channel, start] : std::map(state->dueStarts)) {
        const quint64 now = base::GetTickCount64ms();
        if (base::arrays().startsAreHeld || now - begin > longestMs)
            return;
        if (isBeingLoaded(channel))
            continue;
        if (mustLoad(shared().positions[channel])) {
            loadAgain(channel, start);
            continue;
        }
        const bool isStarting = shared().positions[channel].Stat == ChannelState::Starting;
        const bool mustWait = (start.repeatMs != 0 && !canRepeat(channel, start))
                              || link::hasYetToTakeTests(link::boardNumberOf(channel))
                              || (channel > firstHeld && !start.belongsToRunningTest)
                              || link::isAnotherConnecting(channel)
                              || link::modeOf(shared().status[channel]) == link::Mode::EndOfProcedure;
        if (isStarting && (mustWait || deferWithoutDataFile(channel)))
            continue;
        state->dueStarts.erase(channel);
        if (isStarting && !hasBegun(channel, start))
            sendStart(channel, start);
        else if (isStarting && link::modeOf(shared().status[channel]) == link::Mode::Suspended)
            base::publishState(channel, ChannelState::Suspended); // it pauses in its first step
    }
}

} // namespace

Unit &startMessageUnit()
{
    return state;
}

void takeUpInterruptedStarts()
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (shared().positions[channel].Stat == ChannelState::Starting
            && isLineDue(shared().positions[channel])) // earlier versions stored that before its load
            base::publishState(channel, ChannelState::Start);
        const ChannelState now = shared().positions[channel].Stat;
        const bool isUnderWay = now == ChannelState::Starting || mustLoad(shared().positions[channel]);
        if (now == ChannelState::Starting
            && shared().positions[channel].HdrPtr == 0) { // it was being given up
            giveUp(channel);
            continue;
        }
        const bool isDue = isUnderWay || now == ChannelState::Start || isLineDue(shared().positions[channel]);
        if (isDue && !base::arePlacesKnown())
            link::keepStanding(channel); // until its resume
        if (isUnderWay)
            startWithNextCall(channel);
        if (now == ChannelState::Start && !continuesRunningTest(channel)) {
            takeUpInitialData(channel);
            pendingStart(channel).isLeftToOperator = areStartsConfirmed();
        }
        // Where each start is confirmed, a new test may still lack that.
        if (isUnderWay
            || (now == ChannelState::Start && (!areStartsConfirmed() || continuesRunningTest(channel))))
            *shared().startPending = wordTrue;
    }
}

void startWithNextCall(int channel)
{
    if (!isStartDue(channel)) // there may be one that has been sent
        state->dueStarts[channel] = {.belongsToRunningTest = true};
}

void followStart(int channel, const VBchInfoType &standing)
{
    expectNewEnd(channel);
    state->dueStarts[channel] = {.belongsToRunningTest = true,
                                 .leavesPause = standing.RF2 == StopReason::Paused,
                                 .repeatMs = base::GetTickCount64ms() + repeatAfterMs,
                                 .standsAt = standing.Rec_Number};
}

bool repeatLostStart(int channel)
{
    const auto due = state->dueStarts.find(channel);
    if (due == state->dueStarts.end() || !due->second.standsAt)
        return false;
    if (base::GetTickCount64ms() >= due->second.repeatMs)
        *shared().startPending = wordTrue;
    return !hasBegun(channel, due->second);
}

bool isStartDue(int channel)
{
    const auto due = state->dueStarts.find(channel);
    return due != state->dueStarts.end() && !due->second.standsAt;
}

bool isBeingPrepared(int channel)
{
    const auto due = state->dueStarts.find(channel);
    return due != state->dueStarts.end() && due->second.isBeingPrepared;
}

void notePrepared(int channel)
{
    if (const auto due = state->dueStarts.find(channel); due != state->dueStarts.end())
        due->second.isBeingPrepared = false;
}

bool willPrepareAgain(int channel)
{
    return state->preparedAgainAt.contains(channel);
}

bool loadWhenInReach(int channel, const QString &failure)
{
    const auto due = state->dueStarts.find(channel);
    if (due == state->dueStarts.end() || !due->second.belongsToRunningTest)
        return false;
    due->second.repeatMs = base::GetTickCount64ms() + repeatAfterMs;
    tellOfRepeatedLoad(channel, due->second, failure);
    return true;
}

void cancelPreparedStart(int channel)
{
    DeleteActiveProcedureCopies(channel);
    giveUp(channel);
    link::pollDueBoards();
}

extern "C" void NewSentStartMsg()
{
    base::guarded(Place::NewSentStartMsg, [] {
        if (state->busy || base::arrays().startsAreHeld || link::isPolling())
            return;
        const QScopedValueRollback busy(state->busy, true);
        const UnderWay underWay;
        state->pauseMs = base::GetTickCount64ms() + longestPieceMs;
        dropOutdatedLoads();
        if (!state->loads.empty() || !resumeNextChannels())
            loadNextChannels();
        sendDueStarts();
    });
}

} // namespace engine::start
