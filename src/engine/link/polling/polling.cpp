#include "engine/link/polling/polling.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/base/timing/maintimer.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/firmware/download.h"
#include "engine/link/firmware/setup.h"
#include "engine/link/polling/boardpoll.h"
#include "engine/link/polling/markers.h"
#include "engine/link/polling/schedule.h"
#include "engine/link/polling/steptime.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/requests.h"
#include "engine/link/supervision/alarms.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/texts/text.h"
#include "platform/uithread.h"
#include "records/channel.h"
#include "records/devices/chambermode.h"
#include "records/position.h"
#include "records/system.h"

#include <QScopeGuard>
#include <QScopedValueRollback>

#include <thread>

namespace engine::link {
namespace {

enum ProfileSlot { FirstCallerSlot = 27, SmartBatteryStepSlot = 49 };

constexpr int slowExecutionEvent = 203;
constexpr int fromMainLoop = 1, betweenEvents = 4, amidCommand = 5; // as the front end calls MainPollTester
constexpr int mainPollCaller = 1;
constexpr int pauseCaller = 4;
constexpr qint64 mainPollTime = platform::counterFrequency / 50;
constexpr qint64 oneMillisecond = platform::counterFrequency / 1000;
constexpr qint64 slowExecutionUs = 500'000;
constexpr qint64 longestRound = 500 * oneMillisecond; // a disk that hangs may hold one up for a minute

// Many boards can fall silent at once, as with their switch. In each pass only the first may keep the others
// waiting, and the operator.
constexpr int mostMsForBoardsThatAreDown = 100, mostMsForSilentBoards = 150;

struct TPollTesterStaticVars {
    bool Active = false;
    bool isBetweenReplies = false; // none is being dealt with, so whoever has to wait can poll the boards
    bool stepsWait = false;        // until what waits has gone on
    bool isWaitingForBoard = false;
    bool letsEventsRun = false;
    bool isHurried = false; // a waveform's next block is on its way
    qint64 lastPoll = 0;    // when all replies of a pass had been dealt with
    qint64 lastRound = 0;   // the same of a pass over all boards
    qint64 roundTook = 0;   // without its waveforms, nor what else held it up for long
    qint64 hurriedPollTook = 0;
    qint64 nextHurry = 0;  // until then, the steps and the main loop get their turn
    int nextDownBoard = 0; // the first that the last pass had no time to probe
    int nextWithMore = 0;  // the first whose store it had no time to fetch
    std::array<bool, maxBoards> areRunning{};
    std::array<qint64, maxBoards> restEnds{};
    std::array<qint64, maxBoards> pauseEnds{}; // 0 once the board has replied
    std::array<int, maxBoards> DelayedDL{};    // requests for firmware in a row that were not yet acted on
};

constinit UnitOf<TPollTesterStaticVars> state;

bool isPaused(int board)
{
    return state->pauseEnds[board] > platform::counter();
}

qint64 readyMoment(int board, Request request)
{
    const qint64 pauseEnd = state->pauseEnds[board];
    return request == Request::Poll ? pauseEnd : std::max(pauseEnd, state->restEnds[board]);
}

// Long work gets half of the time. A waveform's transfer gets most of it, however many boards there are to
// poll, but keeps none waiting long.
bool isPollOverdue()
{
    constexpr qint64 longTime = 10 * oneMillisecond, longestTime = 40 * oneMillisecond;
    return platform::counter() - state->lastPoll
           >= (state->isHurried ? std::clamp(3 * state->hurriedPollTook, longTime, longestTime)
                                : std::max(longTime, state->roundTook));
}

void extend(qint64 &end, double seconds)
{
    if (seconds > 0)
        end = std::max(end, platform::counter() + qint64(seconds * platform::counterFrequency));
}

void superviseChannelsOf(int smbBoard)
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        const records::VBPositionData &position = base::shared().positions[channel];
        if (position.SMBbrd == smbBoard + 1 && position.Stat == records::ChannelState::Active
            && !isOutOfDate(boardNumberOf(channel))) {
            const base::ProfileBracket bracket(SmartBatteryStepSlot);
            neighbours::exec().superviseChan(channel);
        }
    }
}

// The loader of one model names itself in its request.
void noteModel(int board)
{
    constexpr qsizetype modelOffset = 37;
    const bool namesItself =
        platform::fieldText(lastReplyAs<records::Text8<4>>(modelOffset)) == selfNamingModel;
    platform::setField(base::shared().boards[board].BrdVersion,
                       namesItself ? selfNamingModel : QStringView());
}

std::chrono::nanoseconds timeUntil(qint64 moment)
{
    static_assert(platform::counterFrequency == std::nano::den);
    return std::chrono::nanoseconds(std::max<qint64>(moment - platform::counter(), 0));
}

// One call of PollTester.
class Pass
{
public:
    Pass(bool allowDownload, int caller) : m_allowDownload(allowDownload), m_caller(caller) {}

    void poll(int onlyBoard);
    void download() const;

    PollResult result() const
    {
        return m_boardToLoad ? DownloadStarted : m_counts.dataPoints > 0 ? GotDataPoints : NoDataPoints;
    }

private:
    bool hasWaitedInVain(int ms) const { return m_waitedInVain >= ms * oneMillisecond; }
    void serveDueBoards();
    void serveNext(int board, auto &&behind);
    void fetchStored(int maxPolls);
    bool passOverIfDown(int board);
    void askTogether(int board, std::span<const int> behind);
    void serve(int board);
    void pollOnce(int board);
    void serveWaveforms();
    void considerDownload(int board);
    void executeSteps() const;

    bool m_allowDownload;
    int m_caller;
    ReplyCounts m_counts;
    qint64 m_waitedInVain = 0;
    qint64 m_servedWaveforms = 0;
    std::vector<int> m_withMore; // boards with more in store
    std::optional<int> m_firstPassedOver;
    std::optional<int> m_boardToLoad;
};

void Pass::poll(int onlyBoard)
{
    const QScopedValueRollback active(state->Active, true);
    const base::ProfileBracket bracket(FirstCallerSlot + m_caller);
    const qint64 start = platform::counter();
    if (base::settings().Environmental_Chamber == records::AnalogChambers)
        base::frontEnd().HandleType18(0);
    sendDueSmbRequests();

    if (onlyBoard >= 0 && onlyBoard < boardCount()) {
        const Station station{quint8(onlyBoard)};
        transport().askAlone(station);
        if (transport().hasAnswerWaiting(station)) // which says nothing of the moment of this call
            serve(onlyBoard);
        serve(onlyBoard);
    } else {
        countAlarmInputs();
        serveDueBoards();
        state->nextDownBoard = m_firstPassedOver.value_or(0);
        state->lastRound = platform::counter();
        state->roundTook = std::min(state->lastRound - start - m_servedWaveforms, longestRound);
        countAlarmInputs(); // once more: silent boards can make a round take long
    }
    state->lastPoll = platform::counter();
    if (state->isHurried)
        state->hurriedPollTook = state->lastPoll - start;
    if (state->stepsWait)
        repeatPendingStops(OfBoards::Ready);
    else
        executeSteps();
}

// Boards that have missed a reply come last: with its repetitions, one that falls silent may take most of a
// second, and the others have just waited for its first miss.
void Pass::serveDueBoards()
{
    std::vector<int> withMisses;
    for (std::optional board = -1; !m_boardToLoad && (board = NewNextBoard(*board));) {
        if (BoardLinkState(*board) < LinkRecord::healthy)
            withMisses.push_back(*board);
        else
            serveNext(*board, [&] { return boardsDueBehind(*board); });
    }
    fetchStored(state->isHurried ? 1 : base::debugSettings().MaxDataPointsPerBoard);
    for (auto board = withMisses.begin(); !m_boardToLoad && board != withMisses.end(); ++board) {
        if (!passOverIfDown(*board))
            serve(*board);
    }
}

void Pass::serveNext(int board, auto &&behind)
{
    if (!transport().hasAnswerWaiting({quint8(board)}))
        askTogether(board, behind());
    serve(board);
}

// A board that has more in store is asked again when each has had its turn. Behind an outage, or a restart of
// the program, that may be minutes of hundreds of tests: what takes longer is left for the next pass, or else
// the other boards would go unheard for many seconds.
void Pass::fetchStored(int maxPolls)
{
    constexpr qint64 longestFetch = 50 * oneMillisecond;
    const qint64 end = platform::counter() + longestFetch;
    std::optional<int> firstLeft;
    std::ranges::rotate(m_withMore, std::ranges::lower_bound(m_withMore, state->nextWithMore));
    for (int polls = 1; polls < maxPolls && !m_withMore.empty(); ++polls) {
        const std::vector<int> boards = std::exchange(m_withMore, {});
        for (auto board = boards.begin(); !m_boardToLoad && board != boards.end(); ++board) {
            if (platform::counter() < end || transport().hasAnswerWaiting({quint8(*board)})) {
                serveNext(*board, [&] { return std::span(board + 1, boards.end()); });
            } else {
                firstLeft = firstLeft.value_or(*board);
                base::arrays().boardComms[*board].NextPing = 0; // due in the next pass
            }
        }
    }
    state->nextWithMore = firstLeft.value_or(0);
}

// Boards that are asked one after the other keep all behind them waiting while they prepare their answers.
void Pass::askTogether(int board, std::span<const int> behind)
{
    constexpr std::size_t mostAtOnce = 16; // a program that is killed takes along what they have just sent
    const auto canBeAsked = [](int each) {
        return isChannelBoard(each) && transport().canBeAskedTogether({quint8(each)}) && !isPaused(each)
               && !mustBeLeftAlone(each) && !isBeingSetUp(each) && !awaitsSetUp(each)
               && each != *base::shared().downloadBoard;
    };
    if (hasWaitedInVain(mostMsForSilentBoards) || !canBeAsked(board))
        return;
    std::vector<int> boards{board};
    std::ranges::copy_if(behind, std::back_inserter(boards), canBeAsked);
    if (boards.size() == 1)
        return;
    boards.resize(std::min(boards.size(), mostAtOnce));
    std::vector<MsgType> polls;
    std::ranges::transform(boards, std::back_inserter(polls), pollRequest);
    const qint64 start = platform::counter();
    transport().askTogether(polls, std::chrono::milliseconds(base::arrays().boardComms[board].PingTimeOut));
    if (!std::ranges::all_of(boards, [](int each) { return transport().hasAnswerWaiting({quint8(each)}); }))
        m_waitedInVain += platform::counter() - start;
}

// The boards that are down take turns, or else those behind many others would never be heard again. Returns
// whether this one has to wait for a later pass.
bool Pass::passOverIfDown(int board)
{
    if (BoardLinkState(board) != 0)
        return false;
    if (board < state->nextDownBoard)
        return true;
    if (!m_firstPassedOver && !hasWaitedInVain(mostMsForBoardsThatAreDown))
        return false;
    m_firstPassedOver = m_firstPassedOver.value_or(board);
    base::arrays().boardComms[board].NextPing = 0; // due in the next pass
    return true;
}

// What fails with one board must not keep those behind it from being polled.
void Pass::serve(int board)
{
    base::guarded(pollingPlace, [&] {
        state->areRunning[board] = false;
        if (!isPaused(board) && !mustBeLeftAlone(board))
            pollOnce(board);
        if (isSmartBatteryBoard(board) && !state->stepsWait) {
            const QScopedValueRollback between(state->isBetweenReplies, true);
            superviseChannelsOf(smbIndexOf(board));
        }
    });
    serveWaveforms();
}

void Pass::pollOnce(int board)
{
    const qint64 start = platform::counter();
    BoardPoll poll(board, m_counts, hasWaitedInVain(mostMsForSilentBoards));
    poll.run();
    if (poll.wasInVain())
        m_waitedInVain += platform::counter() - start;
    if (poll.isRunning()) {
        state->areRunning[board] = true;
        state->DelayedDL[board] = 0;
        if (!isPaused(board))
            state->pauseEnds[board] = 0;
    }
    if (poll.wantsFirmware() || board == *base::shared().downloadBoard)
        considerDownload(board);
    if (poll.hasMore())
        m_withMore.push_back(board);
}

// Waveforms get their next blocks behind each board: with many boards, the end of the pass, or the time
// between the steps, could be too late.
void Pass::serveWaveforms()
{
    const qint64 start = platform::counter();
    if (state->isHurried || start < state->nextHurry)
        return;
    const QScopedValueRollback hurried(state->isHurried, true);
    const QScopedValueRollback between(state->isBetweenReplies, true);
    const bool isServed = serveWaveform();
    const qint64 end = platform::counter();
    m_servedWaveforms += end - start;
    if (isServed)
        state->nextHurry = end + (end - start) / 2;
}

void Pass::considerDownload(int board)
{
    if (!m_allowDownload || isAnalyzerBusy() || neighbours::watchdogs().ProceedDownload())
        return;
    if (isDownloadUnderWay() || state->DelayedDL[board]++ < base::settings().DownloadDelay)
        return;
    state->DelayedDL[board] = 0;
    if (isChannelBoard(board) && isInLoader(board))
        noteModel(board);
    if (!tellWhatPreventsDownload(board))
        m_boardToLoad = board;
}

void Pass::executeSteps() const
{
    const QScopedValueRollback between(state->isBetweenReplies, true);
    repeatPendingStops(OfBoards::All);
    const StepTime time;
    neighbours::exec().ExecuteAll();
    if (const qint64 took = time.took(); took > slowExecutionUs)
        base::ReportSysEvent({.SysEventID = slowExecutionEvent,
                              .P1 = qint32(took),
                              .P2 = m_caller,
                              .isCausedOutside = time.tookByItself() <= slowExecutionUs});
}

// A download begins only after the poll has ended: what the operator is told of the images may let events
// run.
void Pass::download() const
{
    if (!m_boardToLoad)
        return;
    ShowStatusText(QString("Download board: %1").arg(*m_boardToLoad + 1));
    DownloadFirmwareFiles(*m_boardToLoad);
}

// Lets the boards be polled in the middle of a command or of the steps, which then have to wait.
class PollingMeanwhile
{
    QScopedValueRollback<bool> waiting{state->isWaitingForBoard, true};
    QScopedValueRollback<bool> stepsWait{state->stepsWait, state->stepsWait || state->isBetweenReplies};
    QScopedValueRollback<bool> between{state->isBetweenReplies, false};
    QScopedValueRollback<bool> active{state->Active, false};
};

void pollOrRest()
{
    const bool hasPolled = PollTester(-1, 0, pauseCaller) != AlreadyPolling && base::isBound();
    const qint64 end = platform::counter() + oneMillisecond;
    std::this_thread::sleep_for(timeUntil(hasPolled ? std::min(end, nextDueMoment()) : end));
}

} // namespace

Unit &pollingUnit()
{
    return state;
}

bool isRoundRecent()
{
    return base::isBound() && platform::counter() - state->lastRound < state->roundTook;
}

std::chrono::milliseconds sinceLastRound()
{
    return std::chrono::milliseconds((platform::counter() - state->lastRound) / oneMillisecond);
}

void keepPollingUntil(qint64 moment)
{
    const auto wouldBeLate = [=] { return isRoundRecent() && timeUntil(moment).count() < state->roundTook; };
    while (platform::counter() < moment) {
        if (state->isHurried ? !isPollOverdue() : wouldBeLate())
            std::this_thread::sleep_for(
                std::min(timeUntil(moment), std::chrono::nanoseconds(oneMillisecond)));
        else
            pollOrRest();
    }
}

void letEventsRun()
{
    const auto atEnd = qScopeGuard([before = std::exchange(state->letsEventsRun, true)] {
        if (state.isLoaded()) // the front end may have shut down meanwhile
            state->letsEventsRun = before;
    });
    base::frontEnd().DoEventsVB();
}

bool isPolling()
{
    return state->Active;
}

void restBoard(int board, double seconds)
{
    extend(state->restEnds[board], seconds);
}

void pauseBoard(int board, double seconds)
{
    extend(state->pauseEnds[board], seconds);
    extend(base::arrays().boardComms[board].NextPing, seconds);
}

bool isOutOfDate(int board)
{
    return state->pauseEnds[board] != 0 || board == *base::shared().downloadBoard;
}

bool isBoardRunning(int board)
{
    return state->areRunning[board];
}

bool isWaitingForBoard()
{
    return state->isWaitingForBoard;
}

bool isReady(int board, Request request)
{
    return readyMoment(board, request) <= platform::counter();
}

void waitForTurn(int board, Request request)
{
    if (isReady(board, request))
        return;
    if (state->Active && !state->isBetweenReplies) {
        while (!isReady(board, request))
            platform::sleepMs(1);
        return;
    }
    const PollingMeanwhile meanwhile;
    while (!isReady(board, request))
        keepPollingUntil(readyMoment(board, request));
}

void pollDuringLongSteps()
{
    if (!state->isBetweenReplies || !isPollOverdue())
        return;
    const PollingMeanwhile meanwhile;
    PollTester(-1, 0, pauseCaller);
}

bool fetchDuringSteps(int channel)
{
    if (state->Active && !state->isBetweenReplies) // in the middle of a board's reply
        return false;
    const PollingMeanwhile meanwhile;
    return fetchDataPoints(channel);
}

extern "C" quint16 PollTester(qint16 board, qint16 allowDownload, qint16 caller)
{
    if (!base::isBound())
        return NoDataPoints;
    if (state->Active)
        return AlreadyPolling;
    if (board >= 0 && board < boardCount())
        waitForTurn(board, Request::Poll);
    Pass pass(allowDownload != 0, caller);
    base::guarded(pollingPlace, [&] {
        pass.poll(board);
        pass.download();
    });
    return pass.result();
}

extern "C" void MainPollTester(qint32 source)
{
    const bool isAmidWork = source == amidCommand || (base::isBound() && state->letsEventsRun);
    if (isAmidWork && isRoundRecent())
        return;
    const qint64 end = platform::counter() + mainPollTime;
    while (base::isBound() && !base::MainTimerHold() && platform::counter() < end) {
        if (isOneOf(PollTester(-1, records::wordTrue, mainPollCaller), AlreadyPolling, DownloadStarted))
            return;
        // An event may be waiting by now, and comes before the next poll.
        if (!base::isBound() || goOnWithSetUp(source == betweenEvents) || source == betweenEvents
            || isAmidWork)
            return;
        // The main loop comes back at once, so it gets its events also on a tester that hardly rests: a
        // remote client would otherwise have fifty answers a second. A timer's call must use all of its time.
        const qint64 due = nextDueMoment();
        const auto rest = timeUntil(std::min(end, due));
        if (source != fromMainLoop && due < platform::counter() + oneMillisecond)
            std::this_thread::sleep_for(rest);
        else if (platform::waitForInput(rest))
            return;
    }
}

} // namespace engine::link
