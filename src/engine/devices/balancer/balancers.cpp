/*
 * Runs the balancer boards as a state machine over setup.BalanceData, where a board's index is its
 * identity. Polls and orders leave through send, and replies come back through
 * HandleBalancerReply, which mostly stores raw facts such as activity, error, voltages and times.
 * UpdateBalancerStates then derives each board's Status from these facts. GetBalancingStatus both
 * reports a channel's state and starts its balancing. Starts that span several boards wait in
 * m_startingGroups, where superviseGroups repeats them until they are acknowledged, fail or lose
 * their step.
 */
#include "engine/devices/balancer/balancers.h"

#include "engine/base/events/sysevents.h"
#include "engine/base/state/shared.h"
#include "engine/devices/balancer/events.h"
#include "engine/link/wire/boardtable.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/procedures/stepkind.h"

namespace engine::devices {
namespace {

using namespace std::chrono_literals;
using base::shared;
using platform::isOneOf;
using records::ChannelState;
using enum BalancerState;

constexpr auto orderPause = 50ms;
constexpr qint64 unpolledAfterStartMs = 1000, silenceMs = 10'000, finishedAtOnceMs = 1500;
constexpr qint64 startRepeatMs = 1000;
// Compared with "greater than", so five failures are tolerated and the sixth makes the start fail.
constexpr int mostFailedStarts = 5;
constexpr qsizetype longestReply = 1024;
// Stored when a voltages reply holds no values. It is below 1, so ZeroVoltage treats such cells as
// empty and the log keeps the last good voltages.
constexpr float noVoltages = -2;

bool isBalancing(int channel)
{
    // The sign check has to come first, as boards without a channel would otherwise index
    // positions with a negative number.
    return channel >= 0 && shared().positions[channel].Stat == ChannelState::Active
           && exec::procData(channel).ActiveStep.StepType == int(records::StepKind::CellBalance);
}

// After a restart of the program its board has not told yet where the test stands.
bool isStepUnknown(int channel)
{
    return channel >= 0 && shared().positions[channel].Stat == ChannelState::Active
           && (exec::procData(channel).Step == exec::noStepLoaded || exec::procData(channel).isStale);
}

// A leader whose step fits on one board is started like a single board, without its slaves.
bool needsGroup(const TBalancerBoard &leader, const exec::TCellBalanceData &step)
{
    return leader.GroupOrder == TBalancerBoard::Leader && step.Cells > cellsPerBalancer;
}

bool ZeroVoltage(std::span<const float> cells)
{
    return std::ranges::all_of(cells, [](float volts) { return volts < 1; });
}

} // namespace

void Balancers::send(TBalancerBoard &board, const QByteArray &request, std::chrono::milliseconds pause)
{
    // Taken when the request is handed over. noteErrors compares it with ReplyTime to detect
    // silence.
    board.SendTime = m_around.now();
    m_around.send(indexOf(board), request, pause);
}

void Balancers::sendClear(TBalancerBoard &board)
{
    send(board, balancerRequest(BalancerCall::Clear), orderPause);
}

// Each order carries its own pause, so the clear follows the stop by at least 50 ms and the next
// request waits another 50 ms after the clear.
void Balancers::sendStopAndClear(TBalancerBoard &board)
{
    send(board, balancerRequest(BalancerCall::Stop), orderPause);
    sendClear(board);
}

void Balancers::report(int code, const TBalancerBoard &board, int P1, int P2,
                       const std::optional<QString> &garbled) const
{
    base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                          .SysEventID = code,
                          .P1 = P1,
                          .P2 = P2,
                          .P3 = indexOf(board),
                          .Brd = board.TestChan < 0 ? -1 : link::boardNumberOf(board.TestChan),
                          .Chan = board.TestChan,
                          .WinErrorStr = garbled.value_or(QString()),
                          .isCausedOutside = garbled.has_value()}); // anybody may send to this port
}

void Balancers::PollBalancers()
{
    for (TBalancerBoard &board : setup.BalanceData) {
        // A board that has just been started is left unpolled until more than 1000 ms have passed.
        if (board.Status != Starting || m_around.now() - board.StartTime > unpolledAfterStartMs)
            send(board, balancerRequest(BalancerCall::Poll));
    }
}

void Balancers::HandleBalancerReply(const QString &sender, QByteArrayView datagram)
{
    const QByteArrayView text = datagram.first(std::min(datagram.size(), longestReply));
    const auto board = std::ranges::find(setup.BalanceData, sender, &TBalancerBoard::IPAddress);
    if (board == setup.BalanceData.end()) {
        return base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                                     .SysEventID = BalancerEvent::UnknownBoard,
                                     .P3 = sender.section(u'.', -1).toInt(),
                                     .WinErrorStr = sender + u' ' + platform::fromAnsi(text),
                                     .isCausedOutside = true});
    }
    const BalancerReply reply = parseBalancerReply(text);
    // A reply with even one fault changes no state, not even ReplyTime, so a board that sends
    // nothing but garbled replies ends up in CommError.
    for (const int fault : reply.faults)
        report(fault, *board, reply.function.FClass, reply.function.FNum, platform::fromAnsi(text));
    if (reply.faults.empty())
        takeReply(*board, reply);
}

void Balancers::takeReply(TBalancerBoard &board, const BalancerReply &reply)
{
    if (reply.function == BalancerCall::Poll) {
        takeStatus(board, reply);
    } else if (reply.function == BalancerCall::Clear) {
        board.ReportedError = reply.Error.value_or(TBalancerBoard::errorMissing);
        // An answer without an error code does not count as a sign of life.
        board.ReplyTime = reply.Error ? m_around.now() : board.ReplyTime;
    } else if (reply.function == BalancerCall::Start) {
        board.BalanceStarting = true;
    } else if (reply.function == BalancerCall::GroupStart && m_startingGroups.contains(board.TestChan)) {
        noteGroupStart(m_startingGroups[board.TestChan], indexOf(board));
    } else if (reply.function == BalancerCall::Voltages) {
        board.ReplyTime = m_around.now();
        if (reply.Vcells)
            std::ranges::copy(*reply.Vcells, board.Voltage.begin());
        else
            board.Voltage.fill(noVoltages);
    }
}

void Balancers::noteGroupStart(TGroupConfig &group, int board)
{
    for (TGroupMember &member : group.Members)
        member.Starting &= member.Position != board;
    if (std::ranges::any_of(group.Members, &TGroupMember::Starting))
        return;
    // Only now may its leader pass for one that has finished at once: the others must have told by then
    // whether they balance.
    TBalancerBoard &leader = at(group.Members.front().Position);
    leader.BalanceStarting = true;
    // The time for finishing at once thus counts from the last acknowledgement, not from the first
    // request.
    leader.StartTime = m_around.now();
}

void Balancers::takeStatus(TBalancerBoard &board, const BalancerReply &reply)
{
    if (reply.balState) {
        board.ReplyTime = m_around.now();
        board.Active = *reply.balState;
        // Voltages are requested only while the board balances. An idle one has its stored cells
        // zeroed.
        if (board.Active)
            send(board, balancerRequest(BalancerCall::Voltages));
        else
            board.Voltage = {};
    }
    board.ReportedError = reply.Error.value_or(TBalancerBoard::errorMissing);
    // Cells that were in balance already: it has finished before it was polled.
    if (board.Status == Starting && !board.Active && board.BalanceStarting && board.ReportedError == 0
        && m_around.now() - board.StartTime > finishedAtOnceMs)
        board.Status = board.LastStatus = Active;
}

void Balancers::UpdateBalancerStates()
{
    // The order matters, and each pass covers all boards before the next begins: noteSlaveErrors
    // reads slave states that noteErrors must have settled first, and reportChange must see the
    // final result.
    for (const auto pass : {&Balancers::noteErrors, &Balancers::noteSlaveErrors, &Balancers::noteProgress,
                            &Balancers::stopIfIdle, &Balancers::reportChange}) {
        for (TBalancerBoard &board : setup.BalanceData)
            (this->*pass)(board);
    }
}

bool Balancers::anySlaveOf(const TBalancerBoard &board, bool (*matches)(const TBalancerBoard &))
{
    return board.GroupOrder == TBalancerBoard::Leader
           && std::ranges::any_of(board.SlaveList, [&](int slave) { return matches(at(slave)); });
}

// The branches are in order of precedence: silence hides a failed start, which hides an error the
// board reports. With none of them left, an earlier error state falls back to Available, and other
// states stay untouched.
void Balancers::noteErrors(TBalancerBoard &board)
{
    board.isKnown |= board.ReplyTime != 0;
    // Measured up to the last request, not up to now, so a board that is not asked is not called
    // silent. With a reply at 20000 ms, a request at 30000 is still fine and one at 30001 gives
    // CommError. Before the first reply the start of the program counts instead.
    if (board.SendTime - std::max(board.ReplyTime, m_startedAt) > silenceMs)
        board.Status = CommError;
    else if (!board.isKnown)
        board.Status = Available;
    else if (board.FailedStartCount > mostFailedStarts)
        board.Status = FailedStart;
    else if (board.ReportedError != 0)
        board.Status = BoardError;
    else if (isError(board.Status))
        board.Status = Available;
}

void Balancers::noteSlaveErrors(TBalancerBoard &board)
{
    // A leader's own error takes precedence over those of its slaves.
    if (!isError(board.Status)
        && anySlaveOf(board, [](const TBalancerBoard &slave) { return isError(slave.Status); }))
        board.Status = SlaveErrors;
}

void Balancers::noteProgress(TBalancerBoard &board)
{
    const auto isUnfinished = [](const TBalancerBoard &each) {
        return each.Active || each.ReportedError != 0;
    };
    // Available is included so that a board found balancing, for instance after a restart of the
    // program, is taken up as well.
    if (isOneOf(board.Status, Available, Starting) && board.Active)
        board.Status = Active;
    if (board.Status != Active)
        return;
    board.FailedStartCount = 0;
    // A group is complete only when its leader and all its slaves are idle without an error; one
    // slave still balancing keeps the leader Active.
    if (!isUnfinished(board) && !anySlaveOf(board, isUnfinished))
        board.Status = Complete;
}

void Balancers::stopIfIdle(TBalancerBoard &board)
{
    // A board that balances while the step is still unknown is left running, since its channel may
    // turn out to be in a balancing step.
    if (isBalancing(board.TestChan) || (board.Active && isStepUnknown(board.TestChan)))
        return;
    if (board.Active)
        sendStopAndClear(board);
    else if (board.Status == Starting)
        sendClear(board);
    // A silent board has not heard that. A completion that no step took would end the next one at once.
    if (board.Active ? board.Status != CommError : !isError(board.Status))
        board.Status = Available;
}

void Balancers::reportChange(TBalancerBoard &board)
{
    // Only changes since the previous update are reported. start, StopAndClearBalancing and
    // takeStatus set LastStatus along with Status, so their own changes raise no event.
    const BalancerState before = std::exchange(board.LastStatus, board.Status);
    if (board.Status == before)
        return;
    if (isError(board.Status))
        report(BalancerEvent::Problem, board, int(board.Status), board.ReportedError);
    else if (isError(before))
        report(BalancerEvent::Cleared, board, int(board.Status), board.ReportedError);
    // Reached only on a change, so the faulty slaves are reported once, when the leader enters
    // SlaveErrors.
    for (const int index : board.SlaveList) {
        if (const TBalancerBoard &slave = at(index); board.Status == SlaveErrors && isError(slave.Status))
            report(BalancerEvent::SlaveProblem, slave, int(slave.Status), slave.ReportedError);
    }
}

void Balancers::LogBalancerSamples()
{
    for (TBalancerBoard &leader : setup.BalanceData) {
        // Slaves are skipped here because they are logged together with their leader, whose
        // channel and step apply to them.
        if (leader.Status != Active || !leader.Active || leader.GroupOrder == TBalancerBoard::Member)
            continue;
        const exec::TCellBalanceData &step = exec::procData(leader.TestChan).CellBalanceData;
        const auto log = [&](TBalancerBoard &board, std::size_t tellingCells) {
            // If the telling cells are all below 1, the previous voltages are written again
            // instead of a gap. For a leader the first cell decides alone; for a slave all of its
            // cells must be empty.
            if (!ZeroVoltage(std::span(board.Voltage).first(tellingCells)))
                board.LastVoltage = board.Voltage;
            m_files.WriteBalanceDataEx(board.IPAddress, {.Voltages = board.LastVoltage,
                                                         .Tol = step.Tolerance,
                                                         .Vol = step.Voltage,
                                                         .Chan = quint16(leader.TestChan),
                                                         .TimeStamp = platform::now()});
        };
        log(leader, 1);
        for (const int slave : leader.SlaveList)
            log(at(slave), cellsPerBalancer);
    }
}

// Meant to be called repeatedly during a step, since one call starts an available board and later
// ones repeat a start that was not acknowledged. Returns -1 if the channel has no board.
int Balancers::GetBalancingStatus(int channel)
{
    const auto leader = std::ranges::find_if(setup.BalanceData, [&](const TBalancerBoard &board) {
        return board.TestChan == channel && board.GroupOrder != TBalancerBoard::Member;
    });
    if (leader == setup.BalanceData.end())
        return -1;

    if (!leader->isKnown) // it may be balancing since before the program started
        return int(leader->Status);

    const exec::TCellBalanceData &step = exec::procData(channel).CellBalanceData;
    if (leader->Status == Available) {
        // Repeats apply to single boards only, as superviseGroups looks after groups. After 1000
        // ms without acknowledgement the board becomes Available, and the next call starts it
        // again. When the count goes from 5 to 6, noteErrors turns the state into FailedStart.
        start(*leader, step);
    } else if (leader->Status == Starting && !needsGroup(*leader, step) && !leader->BalanceStarting
               && leader->FailedStartCount <= mostFailedStarts
               && m_around.now() - leader->StartTime >= startRepeatMs) {
        ++leader->FailedStartCount;
        leader->Status = Available;
    }
    return int(leader->Status);
}

void Balancers::start(TBalancerBoard &leader, const exec::TCellBalanceData &step)
{
    leader.Status = leader.LastStatus = Starting;
    leader.StartTime = m_around.now();
    // An acknowledgement of an earlier start must not count for this one.
    leader.BalanceStarting = false;
    if (!needsGroup(leader, step)) {
        send(leader, balancerStart(step, std::min(step.Cells, cellsPerBalancer)));
        return beginRecord(leader, step, {});
    }
    // Replaces what is left of an earlier group on this channel. Only the leader is set to
    // Starting; the slaves keep their own states.
    const TGroupConfig &group = m_startingGroups[leader.TestChan] = shareCells(leader, step);
    for (const TGroupMember &member : group.Members) {
        send(at(member.Position), balancerStart(step, member.cells, group.gbip));
        beginRecord(at(member.Position), step, group.gbip);
    }
}

// Fills the boards in order, leader first, and leaves out those no longer needed. If a board took
// 8 cells, a step with 20 would give three members with 8, 8 and 4. Members and gbip grow
// together, so both have the same order.
Balancers::TGroupConfig Balancers::shareCells(const TBalancerBoard &leader,
                                              const exec::TCellBalanceData &step)
{
    std::vector boards = leader.SlaveList;
    boards.insert(boards.begin(), indexOf(leader));
    TGroupConfig group{step};
    for (int left = step.Cells; const int board : boards) {
        if (left <= 0)
            break;
        group.Members.push_back({board, std::min(left, cellsPerBalancer)});
        group.gbip.push_back(at(board).OctetAddr);
        left -= cellsPerBalancer;
    }
    return group;
}

void Balancers::beginRecord(TBalancerBoard &board, const exec::TCellBalanceData &step,
                            const std::vector<quint8> &gbip)
{
    // An empty gbip stands for a single board, whose record has room for a full board whatever the
    // step asks for. Times that cannot be rounded to 32 bits become 0.
    TBalancerFileHeader header{.Voltage = step.Voltage,
                               .Current = step.Current,
                               .Tolerance = step.Tolerance,
                               .SampleTime = platform::roundTo<qint32>(step.SampleTime).value_or(0),
                               .FinishTime = platform::roundTo<qint32>(step.FinishTime).value_or(0),
                               .IsGrp = !gbip.empty(),
                               .noB = qint32(gbip.size()),
                               .numCells = gbip.empty() ? cellsPerBalancer : step.Cells};
    // Limited to the header's fixed array, so a longer list cannot write past it.
    std::copy_n(gbip.begin(), std::min(gbip.size(), header.gbip.size()), header.gbip.begin());
    m_files.CreateBalancerTestFile(
        board.IPAddress, platform::trimmedText(shared().positions[board.TestChan].DataFileName), header);
}

void Balancers::superviseGroups()
{
    for (auto group = m_startingGroups.begin(); group != m_startingGroups.end();)
        group = isBalancing(group->first) && repeatStart(group->second) ? std::next(group)
                                                                        : m_startingGroups.erase(group);
}

// Whether the group is still starting: not once all have acknowledged, or one has failed.
bool Balancers::repeatStart(TGroupConfig &group)
{
    bool isStarting = false, hasFailed = false;
    for (TGroupMember &member : group.Members) {
        if (!member.Starting) {
            member.Tries = 0;
        } else if (member.Tries > mostFailedStarts) {
            // Tries begins at 1 for the request sent by start. Five rounds repeat it, taking the
            // count from 1 to 6, and the sixth round finds 6 > 5 and gives up.
            hasFailed = true;
        } else {
            send(at(member.Position), balancerStart(group.TestData, member.cells, group.gbip));
            ++member.Tries;
            isStarting = true;
        }
        // Passes the count on to noteErrors, which reports FailedStart above the limit. An
        // acknowledged board is back at 0.
        at(member.Position).FailedStartCount = member.Tries;
    }
    return isStarting && !hasFailed;
}

void Balancers::StopAndClearBalancing(int channel)
{
    for (TBalancerBoard &board : setup.BalanceData) {
        if (board.TestChan != channel)
            continue;
        // On a channel that is not Available a balancing board is not stopped; it is only cleared
        // if it reports an error. A negative channel addresses the boards that belong to none.
        if (board.Active && (channel < 0 || shared().positions[channel].Stat == ChannelState::Available))
            sendStopAndClear(board);
        else if (board.ReportedError != 0)
            sendClear(board);
        board.Status = board.LastStatus = Available;
    }
}

// The step then ends like any other: when its boards report that they have stopped.
void Balancers::ForceStopBalancing(int channel)
{
    // Must go first, or superviseGroups could send the start again after the stop.
    m_startingGroups.erase(channel);
    for (TBalancerBoard &board : setup.BalanceData) {
        if (board.TestChan != channel)
            continue;
        sendStopAndClear(board);
        if (board.Status == Starting)
            board.Status = Active; // it may never be seen balancing
    }
}

} // namespace engine::devices
