#include "engine/link/polling/polling.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/base/timing/clocks.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/polling/decoding.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/unserved.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/uithread.h"

#include <QScopedValueRollback>

namespace engine::link {
namespace {

enum ProfileSlot { FirstCallerSlot = 27, TransactionSlot = 95, DataPointSlot = 96 };
enum SharedCounter { DataPointCounter = 0, StatusCounter = 1 };

constexpr int pollingPlace = 830;
constexpr int timeOutEvent = 68;
constexpr int slowExecutionEvent = 203;
constexpr int mainPollCaller = 1;
constexpr qint64 mainPollTime = platform::counterFrequency / 50;
constexpr qint64 oneMillisecond = platform::counterFrequency / 1000;
constexpr qint64 slowExecutionUs = 500'000;
constexpr int highestReportedLinkCount = 8;
constexpr int maxFollowUps = 20;
constexpr quint16 repollTimeOutMs = 20;

struct TPollTesterStaticVars {
    bool Active = false;
};

constinit UnitOf<TPollTesterStaticVars> state;

// The next board after `board` whose poll is due, or servedBoardCount().
int NewNextBoard(int board)
{
    const qint64 now = platform::counter();
    while (++board < servedBoardCount()) {
        base::TBoardComms &comms = base::arrays().boardComms[board];
        if (comms.NextPingIncr == 0 || comms.NextPing < now) {
            comms.NextPing = now + comms.NextPingIncr;
            return board;
        }
    }
    return servedBoardCount();
}

bool isAnyBoardDueBefore(qint64 moment)
{
    const auto &boards = base::arrays().boardComms;
    return std::any_of(boards.begin(), boards.begin() + std::min(servedBoardCount(), boards.count()),
                       [&](const base::TBoardComms &board) { return board.NextPing < moment; });
}

// One poll of one board, and the replies that follow from it.
class BoardPoll
{
public:
    BoardPoll(int board, ReplyCounts &counts) : m_board(board), m_counts(counts) {}

    // Whether the board has more to tell.
    bool run();

private:
    Outcome transact(const RequestOptions &options);
    Outcome listen();
    std::optional<Outcome> handle(Outcome outcome);
    std::optional<Outcome> handleStatus();
    std::optional<Outcome> handleDataPoint();
    void reportTimeOut() const;

    int m_board;
    ReplyCounts &m_counts;
    MsgType m_request{};
    bool m_hasMore = false;
    // A second-generation board sends a second reply behind each data point. When that stays away the board
    // is polled again, and its replies are followed until they end.
    bool m_isSecondReply = false;
    int m_followUps = 0;
};

bool BoardPoll::run()
{
    if (m_board == *base::shared().downloadBoard)
        return false;
    BuildPollMessage(m_board, m_request);
    if (base::settings().DisableMRbrkWD && isOneOf(+base::shared().boards[m_board].brdType, 1, 3, 6, 7))
        putBytes(m_request, 21, "NWD");

    std::optional outcome = transact({.TimeOutMS = base::arrays().boardComms[m_board].PingTimeOut});
    while ((outcome = handle(*outcome))) {
        m_isSecondReply = true;
        m_followUps += m_followUps > 0;
    }
    return m_hasMore;
}

Outcome BoardPoll::transact(const RequestOptions &options)
{
    const base::ProfileBracket bracket(TransactionSlot);
    RequestOptions forBoard = options;
    forBoard.AllowBrdIgnore = isChannelBoard(m_board);
    const qint64 before = platform::counter();
    const Outcome outcome = SendBoardMessage(m_request, forBoard);
    if (!options.NoPing)
        base::arrays().boardComms[m_board].ReplyCount = platform::counter() - before;
    return outcome;
}

Outcome BoardPoll::listen()
{
    return transact({.TimeOutMS = 1000, .DoubleDataTimeOutUS = 10000, .NoPing = true});
}

// Returns the outcome of a further transaction, if there was one that needs handling.
std::optional<Outcome> BoardPoll::handle(Outcome outcome)
{
    m_hasMore = isOneOf(outcome, Outcome::DataPoint, Outcome::Information, Outcome::HighSpeedBlock);
    switch (outcome) {
    case Outcome::Status:
        return handleStatus();
    case Outcome::DataPoint:
        return handleDataPoint();
    case Outcome::Information:
        decodeBoardInformation(m_board);
        break;
    case Outcome::HighSpeedBlock:
        ++base::shared().commCounters->Counts[DataPointCounter];
        decodeHighSpeedBlock(m_board);
        break;
    case Outcome::WantsFirmware:
        reportUnserved(QString("Board %1 asks for a firmware download").arg(m_board + 1));
        break;
    case Outcome::TimeOut:
        reportTimeOut();
        platform::processPendingEvents();
        break;
    case Outcome::TransmitFailed:
        ShowStatusText(QString("Transmit to board#: %1 failed.").arg(m_board + 1));
        break;
    default:
        break;
    }
    return std::nullopt;
}

std::optional<Outcome> BoardPoll::handleStatus()
{
    ++base::shared().commCounters->Counts[StatusCounter];
    ++m_counts.statusReplies;
    const bool isFollowing = m_followUps > 0 && m_followUps <= maxFollowUps;
    decodeStatus(m_board, isFollowing);
    if (!isFollowing)
        return std::nullopt;
    m_hasMore = true;
    const Outcome second = listen();
    return second != Outcome::NoSecondReply ? std::optional(second) : std::nullopt;
}

std::optional<Outcome> BoardPoll::handleDataPoint()
{
    ++base::shared().commCounters->Counts[DataPointCounter];
    ++m_counts.dataPoints;
    StartProfileMon(DataPointSlot);
    const std::optional<int> channel = decodeDataPoint(m_board, m_counts);
    EndProfileMon(DataPointSlot);

    if (!channel || !IsSecondGenBoard(*channel) || (m_isSecondReply && m_followUps == 0)
        || m_followUps > maxFollowUps)
        return std::nullopt;
    const Outcome second = listen();
    if (second != Outcome::NoSecondReply)
        return second;
    if (m_followUps > 0)
        return std::nullopt;
    m_followUps = 1;
    return transact({.TimeOutMS = repollTimeOutMs});
}

void BoardPoll::reportTimeOut() const
{
    const int count = BoardLinkState(m_board);
    if (isChannelBoard(m_board) && count > highestReportedLinkCount)
        return;
    ShowStatusText(QString("Time out board#: %1; Timeout count: %2").arg(m_board + 1).arg(count));
    base::ReportSysEvent({.SysEventID = timeOutEvent, .P1 = count, .Brd = m_board});
}

// Fetches what the board has in store, but not for so long that the others run over.
void drain(int board, ReplyCounts &counts)
{
    const int limit = base::debugSettings().MaxDataPointsPerBoard;
    const int pointsBefore = counts.dataPoints;
    int polls = 0;
    while (BoardPoll(board, counts).run() && ++polls < limit && counts.dataPoints - pointsBefore < limit) {
    }
}

void executeSteps(int caller)
{
    const qint64 start = base::PerfCounterUs();
    neighbours::exec().ExecuteAll();
    if (const qint64 took = base::PerfCounterUs() - start; took > slowExecutionUs)
        base::ReportSysEvent({.SysEventID = slowExecutionEvent, .P1 = qint32(took), .P2 = caller});
}

void pollPass(int onlyBoard, int caller, ReplyCounts &counts)
{
    const QScopedValueRollback active(state->Active, true);
    const base::ProfileBracket bracket(FirstCallerSlot + caller);
    reportUnservedEquipment();
    if (!base::arrays().boardComms.has(onlyBoard)) {
        for (int board = NewNextBoard(-1); board < servedBoardCount(); board = NewNextBoard(board))
            drain(board, counts);
    } else if (onlyBoard < servedBoardCount()) {
        BoardPoll(onlyBoard, counts).run();
    }
    executeSteps(caller);
}

} // namespace

Unit &pollingUnit()
{
    return state;
}

extern "C" quint16 PollTester(qint16 board, qint16 /*AllowDownload*/, qint16 caller)
{
    if (!base::isBound())
        return NoDataPoints;
    if (state->Active)
        return AlreadyPolling;
    ReplyCounts counts;
    base::guarded(pollingPlace, [&] { pollPass(board, caller, counts); });
    return counts.dataPoints > 0 ? GotDataPoints : NoDataPoints;
}

extern "C" void MainPollTester(qint32)
{
    const qint64 end = platform::counter() + mainPollTime;
    while (base::isBound() && platform::counter() < end) {
        if (isOneOf(PollTester(-1, records::wordTrue, mainPollCaller), AlreadyPolling, DownloadStarted))
            return;
        if (base::isBound() && !isAnyBoardDueBefore(platform::counter() + oneMillisecond))
            platform::sleepMs(1);
    }
}

} // namespace engine::link
