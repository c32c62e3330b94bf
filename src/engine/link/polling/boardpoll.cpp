/*
 * Carries the poll of one board from the request to the last reply. run makes the first
 * transaction and gives its outcome to handle, which stores the reply or acts on it and may return
 * the outcome of a further transaction; the poll ends when there is none. The request is built
 * once and serves for repeated polls as well. m_followUps links the rounds: it is 0 until a
 * second-generation channel board is polled again after a data point, and then counts up to a
 * limit.
 */
#include "engine/link/polling/boardpoll.h"

#include "engine/base/events/sysevents.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/firmware/download.h"
#include "engine/link/polling/auxreplies.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/smartbattery/modules.h"
#include "engine/link/smartbattery/replies.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/time/clock.h"
#include "records/channel.h"
#include "records/system.h"

namespace engine::link {
namespace {

// The start of the first timer starts them all; the reply decides which one ends.
enum ProfileSlot { StatusSlot = 95, DataPointSlot = 96, AuxSlot = 97, SmartBatterySlot = 98 };
// The values are places in the shared Counts, so they must agree with its other users.
enum SharedCounter { DataPointCounter = 0, StatusCounter = 1 };

constexpr int timeOutEvent = 68;
constexpr int highestReportedLinkCount = 8;
constexpr int maxFollowUps = 20;
constexpr quint16 repollTimeOutMs = 20;
constexpr quint16 nextPositionTimeOutMs = 45;
constexpr int noWatchdogOffset = 21;

void count(SharedCounter counter)
{
    ++base::shared().commCounters->Counts[counter];
}

} // namespace

MsgType pollRequest(int board)
{
    const quint8 kind = base::arrays().boardComms[board].BoardType;
    MsgType request;
    BuildPollMessage(kind == EdaBoard ? edaBoardNumber : board, request);
    if (kind == ChannelBoard && base::settings().DisableMRbrkWD
        && hasSeveralRanges(base::shared().boards[board]))
        putBytes(request, noWatchdogOffset, "NWD");
    return request;
}

BoardPoll::BoardPoll(int board, ReplyCounts &counts, bool inHaste)
    : m_board(board),
      m_kind(base::arrays().boardComms[board].BoardType),
      m_counts(counts),
      m_inHaste(inHaste),
      m_request(pollRequest(board))
{}

void BoardPoll::run()
{
    // The board whose download is under way is sent nothing; it goes straight to the handling of
    // WantsFirmware.
    std::optional outcome =
        m_board == *base::shared().downloadBoard ? Outcome::WantsFirmware : transact(usualOptions());
    if (outcome == Outcome::Status && awaitsSetUp(m_board)) // its channels have not got their tests yet
        outcome = Outcome::WantsFirmware;
    while ((outcome = handle(*outcome))) {
        m_isSecondReply = true;
        // handleDataPoint sets 1, which becomes 2 here before the answer to the repeated poll is
        // handled. At 21, above maxFollowUps, the handlers ask for nothing more.
        m_followUps += m_followUps > 0;
    }
}

bool BoardPoll::wasInVain() const
{
    using enum Outcome;
    // The last outcome handled decides, so a repeated poll that times out counts as in vain even
    // after a data point.
    return isOneOf(m_last, TimeOut, BoardDown, NoSecondReply);
}

// Only channel boards answer so quickly that a missed moment may count against them.
RequestOptions BoardPoll::usualOptions() const
{
    constexpr quint16 momentMs = 10, longerMomentUs = 50'000;
    if (m_inHaste && m_kind == ChannelBoard)
        return {.TimeOutMS = momentMs, .inHaste = true};
    // Other boards keep their own time-out even in haste. The 50,000 microseconds still fit a
    // quint16, which ends at 65,535.
    return {.TimeOutMS = base::arrays().boardComms[m_board].PingTimeOut,
            .DoubleDataTimeOutUS = m_inHaste ? longerMomentUs : quint16(0)};
}

Outcome BoardPoll::transact(const RequestOptions &options)
{
    constexpr qint64 microsecond = platform::counterFrequency / 1'000'000;
    StartProfileMon(StatusSlot);
    RequestOptions forBoard = options;
    forBoard.AllowBrdIgnore = m_kind == ChannelBoard;
    forBoard.recordsDataPoints = true;
    const qint64 before = platform::counter();
    const Outcome outcome = SendBoardMessage(m_request, forBoard);
    // ReplyCount is in ticks of the counter: at 10 MHz a microsecond has 10 of them, so an answer
    // after 500 microseconds gives 5000. Without an answer, the length of the whole transaction is
    // entered.
    if (!options.NoPing)
        base::arrays().boardComms[m_board].ReplyCount =
            wasAnswered(outcome) ? transport().lastReplyTookUs() * microsecond : platform::counter() - before;
    return outcome;
}

Outcome BoardPoll::listen()
{
    // NoPing keeps this wait of up to a second out of ReplyCount.
    return transact({.TimeOutMS = 1000, .DoubleDataTimeOutUS = 10000, .NoPing = true});
}

// Returns the outcome of a further transaction, if there was one that needs handling.
std::optional<Outcome> BoardPoll::handle(Outcome outcome)
{
    using enum Outcome;
    m_last = outcome;
    // m_hasMore follows the latest outcome, while m_isRunning stays set: a time-out after a data
    // point clears the first and leaves the second.
    m_hasMore = isOneOf(outcome, Information, HighSpeedBlock)
                || (outcome == DataPoint && isOneOf(m_kind, ChannelBoard, EdaBoard));
    m_isRunning |= isOneOf(outcome, Status, DataPoint, HighSpeedBlock);
    if (outcome == Status)
        return handleStatus();
    if (outcome == DataPoint)
        return handleDataPoint();

    if (outcome == Information && m_kind == ChannelBoard) {
        noteBoardInformation(m_board);
    } else if (outcome == HighSpeedBlock && m_kind == ChannelBoard) {
        count(DataPointCounter);
        recordHighSpeedBlock(m_board);
    } else if (outcome == TimeOut) {
        handleTimeOut();
    } else if (outcome == WantsFirmware && m_kind == ChannelBoard) {
        noteSetUp(m_board);
    } else if (outcome == WantsFirmware && isSmartBatteryBoard(m_board)) { // it reads no battery until then
        HandleSmbScanReply(m_board, true);
    } else if (outcome == TransmitFailed) {
        ShowStatusText(QString("Transmit to board#: %1 failed.").arg(m_board + 1));
    }
    // The outcomes above end the poll, since run stops at an empty return.
    return std::nullopt;
}

std::optional<Outcome> BoardPoll::handleStatus()
{
    count(StatusCounter);
    ++m_counts.statusReplies;
    if (m_kind == ChannelBoard)
        return handleChannelStatus();
    if (m_kind == AuxInputBoard) {
        // Auxiliary boards come after the channel boards: with 8 of those, board 9 is auxiliary
        // board 1.
        storeAuxStatus(m_board - base::settings().Channel_Controller_Boards);
        EndProfileMon(AuxSlot);
    } else if (isSmartBatteryBoard(m_board)) {
        handleSmartBatteryStatus();
    }
    return std::nullopt;
}

std::optional<Outcome> BoardPoll::handleChannelStatus()
{
    const bool isFollowing = m_followUps > 0 && m_followUps <= maxFollowUps;
    actOnStatus(m_board, isFollowing);
    EndProfileMon(StatusSlot);
    if (!isFollowing)
        return std::nullopt;
    // handle has just cleared this for the status. It stays set if nothing more comes.
    m_hasMore = true;
    const Outcome second = listen();
    return second != Outcome::NoSecondReply ? std::optional(second) : std::nullopt;
}

// A smart-battery board answers with one reply for each position.
void BoardPoll::handleSmartBatteryStatus()
{
    int replies = 0;
    // The reply at hand is handled before the first wait and counts towards the limit: 8 allows 7
    // more. An outcome other than Status ends the loop and is not handled.
    do {
        HandleSmbScanReply(m_board, false);
        EndProfileMon(SmartBatterySlot);
    } while (++replies < base::debugSettings().MaxDataPointsPerBoard
             && transact({.TimeOutMS = nextPositionTimeOutMs, .NoPing = true}) == Outcome::Status);
    SuperviseSmbModules(m_board);
}

std::optional<Outcome> BoardPoll::handleDataPoint()
{
    count(DataPointCounter);
    ++m_counts.dataPoints;
    if (m_kind != ChannelBoard)
        return std::nullopt;
    const std::optional<int> channel = actOnDataPoint(m_board, m_counts);
    EndProfileMon(DataPointSlot);

    // Outside a chain of follow-ups, a data point that is itself a second reply ends the poll.
    // Within a chain, each one is followed by another wait until the limit.
    if (!channel || !IsSecondGenBoard(*channel) || (m_isSecondReply && m_followUps == 0)
        || m_followUps > maxFollowUps)
        return std::nullopt;
    const Outcome second = listen();
    if (second != Outcome::NoSecondReply)
        return second;
    // Silence ends a chain that is under way. After a first data point, it starts one with a new
    // poll instead.
    if (m_followUps > 0)
        return std::nullopt;
    m_followUps = 1;
    return transact({.TimeOutMS = repollTimeOutMs});
}

void BoardPoll::handleTimeOut() const
{
    // An EdaBoard is polled under edaBoardNumber, so m_board would look up the wrong link.
    const int linkCount = BoardLinkState(addresseeOf(m_request).number);
    // For a channel board a count of 8 is still reported and 9 no longer; other kinds are reported
    // at any count. In haste nothing is.
    if (!m_inHaste && (m_kind != ChannelBoard || linkCount <= highestReportedLinkCount)) {
        ShowStatusText(QString("Time out board#: %1; Timeout count: %2").arg(m_board + 1).arg(linkCount));
        base::ReportSysEvent({.SysEventID = timeOutEvent, .P1 = linkCount, .Brd = m_board});
    }
    // As with a board that wants firmware, true stands for a poll that brought no reading.
    if (isSmartBatteryBoard(m_board))
        HandleSmbScanReply(m_board, true);
}

} // namespace engine::link
