/*
 * Compares what each channel's state says with its data file, its position and its ports, and acts
 * once a mismatch has lasted. Most checks count the looks in a row that found something odd, drop
 * the count at the first good look, and at a limit reset the board, stop the channel or resume its
 * test. CheckIdleChannels only marks channels, and stopSomeIdleChannels works off the marks in
 * small lots. CheckProblemSuspendsAll stands apart from the counts: it suspends the other channels
 * when one has a problem that won't pass by itself.
 */
#include "engine/watchdogs/audit/channelaudit.h"

#include "engine/api/start.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/polling.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/channel/resume.h"
#include "engine/watchdogs/events.h"
#include "engine/watchdogs/firmware/paceddownload.h"
#include "engine/watchdogs/powerfail/powerfail.h"
#include "records/devices/auxiliary.h"
#include "records/holdstest.h"
#include "records/position.h"
#include "records/suspending.h"
#include "records/system.h"
#include "records/vocabulary.h"

#include <ranges>

namespace engine::watchdogs {
namespace {

using base::settings;
using base::shared;
using base::stateOf;
using link::isOneOf;
using enum records::ChannelState;

// All are of the type Audit.
enum Event {
    FalseAvailableEvent = 1,
    FalseAvailableResetEvent = 2,
    BoardResetBeginsEvent = 4,
    BoardResetDoneEvent = 5,
    StuckPortsEvent = 6,
    AutoResumeEvent = 11,
};
constexpr int problemSuspendedAllEvent = 520;

constexpr int falseAvailableLimit = 5;
constexpr int falseAvailableHeadStart = 3;
constexpr int idleCyclesPerStop = 10;
constexpr int idleStopsPerTick = 16;
constexpr int stuckLimit = 10;
constexpr quint8 portARelays = 0xF7;
constexpr quint64 settledAfterMs = 60'000;
constexpr int pollsBeforeReset = 101;
constexpr qint16 pollCaller = 2;

// A lost current control is the only problem that passes by itself.
bool hasLostCurrentControl(int channel)
{
    return stateOf(channel) == Problem
           && shared().status[channel].RF2 == records::StopReason::LostCurrentControl
           && settings().SystemType == 1 && !link::mustStand(channel)
           && !base::ActiveDataFileMask(channel).isEmpty();
}

// A problem of the cell or of its profile waits for the operator. While the analyzer is out of reach the
// channel goes on telling of it: in the queue it would look well.
bool waitsAfterAnalyzerProblem(int channel)
{
    constexpr int waiting = 5;
    enum {
        MuxNotWorking = 1,
        CannotConnect = 2,
        StartFailed = 3,
        CannotConnectSolartron = 4,
        NoReply = 5,
        FraLostPower = 504,
        EdaLostPower = 604,
    };
    const neighbours::Instruments &instruments = neighbours::instruments();
    return instruments.FRATestChanStat(channel) == waiting
           && isOneOf(instruments.FRATestChanProblem(channel), MuxNotWorking, CannotConnect, StartFailed,
                      CannotConnectSolartron, NoReply, FraLostPower, EdaLostPower)
           && !instruments.isAnalyzerOutOfReach(channel);
}

// Its state tells of the reset alone.
bool wasSuspendedBehindReset(int channel)
{
    return stateOf(channel) == Problem && records::isBoardReset(shared().status[channel].RF2)
           && link::mustStand(channel) && link::isStoppedByOperatorAlone(channel);
}

// A free channel has nothing to lose with its board, and a test that is about to go on has a problem no more.
bool suspendsOthers(int channel)
{
    return isOneOf(stateOf(channel), Problem, NoController) && records::holdsTest(shared().positions[channel])
           && !wasSuspendedBehindReset(channel) && !neighbours::start().isResumeDue(channel)
           && !isResumeDueAfterReset(channel) && !isResumeDueAfterPowerFailure(channel)
           && !start::isRestartDue(channel);
}

// What a power failure has suspended would be resumed only to be stopped.
bool goesOn(int channel)
{
    return link::runsOrWillRun(channel)
           || (isResumeDueAfterPowerFailure(channel) && !link::mustStand(channel)
               && !link::mayRunOutOfReach(channel));
}

void suspendAll()
{
    // The list is fixed before the first stop, so that the stops can be sent ahead in turns of the
    // boards. Each channel is asked again in the loop below, since its test may have ended in the
    // meantime and must not be reported as suspended.
    std::vector<int> channels;
    std::ranges::copy_if(std::views::iota(0, base::channelCount()), std::back_inserter(channels), goesOn);
    link::stopAhead(link::inTurnsOfBoards(channels));
    for (const int channel : channels) {
        if (goesOn(channel)) {
            link::stopChannel(channel, link::Until::Resumed);
            reportSuspended(channel);
        }
    }
}

} // namespace

// Finds channels that show as free or otherwise below Active although they own the file of an
// unfinished test. Five such looks in a row reset the whole board, not just the channel.
void ChannelAudit::CheckFalseAvailable()
{
    if (settings().SystemType != 1)
        return;
    const std::vector<bool> hasFile = base::channelsWithActiveData();
    for (int channel = 0; channel < m_channels.count(); ++channel) {
        int &count = m_channels[channel].falseAvailableCount;
        const bool isOver = link::isEndDealtWith(shared().positions[channel]); // its file may be damaged
        const bool hasTest = hasFile[channel] && base::ownsDataFile(channel) && !isOver;
        // One look that fits sets the count back to 0, so a state that is wrong for a moment does
        // no harm.
        count = stateOf(channel) < Active && hasTest ? count + 1 : 0;
        if (count > 0)
            reportForChannel(
                channel, {.SysEventType = EventType::Audit, .SysEventID = FalseAvailableEvent, .P1 = count});
        if (count < falseAvailableLimit)
            continue;
        const int board = link::boardNumberOf(channel);
        reportAndShow({.SysEventType = EventType::Audit,
                       .SysEventID = FalseAvailableResetEvent,
                       .Brd = board,
                       .Chan = channel});
        ResetBoard(board);
        // The board gets five fresh looks before it would be reset again.
        count = m_channels[channel].ResetCount = 0;
    }
}

void ChannelAudit::raiseFalseDataCount(int channel)
{
    // Lifts the count to 3, so that the next two looks bring it to the limit of 5. It never lowers
    // a count, and repeated reports don't add up: a count of 4 stays 4.
    if (m_channels.has(channel))
        m_channels[channel].falseAvailableCount =
            std::max(m_channels[channel].falseAvailableCount, falseAvailableHeadStart);
}

void ChannelAudit::CheckIdleChannels()
{
    if (link::isHighPowerSystem())
        return;
    const std::vector<bool> hasFile = base::channelsWithActiveData();
    for (int channel = 0; channel < m_channels.count(); ++channel) {
        TAuditChannelData &data = m_channels[channel];
        // Ten looks in a row without a test mark the channel, and the count begins anew. A channel
        // that stays free is therefore stopped again after every ten looks.
        data.ResetCount = stateOf(channel) == Available && !hasFile[channel] ? data.ResetCount + 1 : 0;
        if (data.ResetCount >= idleCyclesPerStop) {
            data.isStopDue = true;
            data.ResetCount = 0;
        }
    }
}

void ChannelAudit::stopSomeIdleChannels()
{
    // With 40 channels marked, three ticks stop 16, 16 and 8. The loop ends before it touches the
    // marks beyond the sixteenth stop, so they are kept for the next tick.
    for (int channel = 0, stops = 0; channel < m_channels.count() && stops < idleStopsPerTick; ++channel) {
        // A test may have begun there since; a resumed one shows as free for a moment.
        if (std::exchange(m_channels[channel].isStopDue, false) && stateOf(channel) == Available
            && shared().positions[channel].HdrPtr == 0 && !base::isUnderMaintenance(channel)) {
            link::stopChannel(channel, link::Until::NextStart);
            ++stops;
        }
    }
}

// Resumes tests that a passing problem has suspended, with a limit for each channel, so that a
// lasting fault doesn't lead to endless resumes.
void ChannelAudit::AutoResumeChannels()
{
    if (link::isPolling()) // the load of a resume keeps the boards polled
        return;
    if (!base::arePlacesKnown())
        return;
    for (int channel = 0; channel < m_channels.count(); ++channel) {
        TAuditChannelData &data = m_channels[channel];
        if (stateOf(channel) == Problem) {
            if (hasLostCurrentControl(channel))
                resumeAtMost(channel, mostResumes, [](int which) { ResumePosDLL(which, 0); });
        } else if (stateOf(channel) == EDA) {
            if (waitsAfterAnalyzerProblem(channel))
                resumeAtMost(channel, mostResumesOfMeasurement, neighbours::instruments().ResumeFRA);
        } else if (stateOf(channel) < Active || base::GetTickCount64ms() - data.LastResume > settledAfterMs) {
            // The resumes are granted anew at once below Active, or else when the last attempt is
            // over a minute old. A channel still in one of the two states above doesn't get here,
            // so its count stands.
            data.resumeCount = 0;
        }
    }
}

bool ChannelAudit::willResume(int channel) const
{
    // The same conditions under which AutoResumeChannels resumes, so the two must be changed
    // together. A running poll is left out, as it only puts the resume off. Once the resumes are
    // used up this turns false, and the problem may suspend the others.
    return m_channels.has(channel) && m_channels[channel].resumeCount < mostResumes
           && hasLostCurrentControl(channel) && base::arePlacesKnown();
}

void ChannelAudit::resumeAtMost(int channel, int times, void (*resume)(int))
{
    TAuditChannelData &data = m_channels[channel];
    if (data.resumeCount < times) {
        resume(channel);
        reportForChannel(
            channel,
            {.SysEventType = EventType::Audit, .SysEventID = AutoResumeEvent, .P1 = ++data.resumeCount});
    }
    // Set even when no resume is left. The minute thus runs from the last look that found the
    // trouble, not from the last resume.
    data.LastResume = base::GetTickCount64ms();
}

// Looks for a channel that stays in the same idle state while its ports are still switched on. It
// is called for one board per tick, so with 8 boards the ten looks take 80 seconds.
void ChannelAudit::CheckStuckR950Ports(int board)
{
    if (settings().SystemType != 5)
        return;
    std::optional<int> worst;
    for (const int channel : link::channelsOf(board)) {
        TAuditChannelData &data = m_channels[channel];
        const records::TAuxBlockSettings &ports = base::arrays().auxBlocks[channel].AsSettings;
        // The exchange has to stand first: it stores the present state for the next look, and
        // behind a false condition it would be skipped.
        const bool staysIdle = std::exchange(data.LastState, stateOf(channel)) == stateOf(channel)
                               && stateOf(channel) <= Problem && stateOf(channel) != Active;
        // The mask leaves out bit 3 of port A: 0x08 alone counts as switched off, 0x09 as switched
        // on.
        const bool isSwitched = (ports.PortA & portARelays) || ports.PortB || ports.PortC || ports.portD;
        // Goes on rising past the limit while a poll holds the reset back, so the reset follows at
        // the first look outside a poll.
        data.stuckCount = staysIdle && isSwitched ? data.stuckCount + 1 : 0;
        // Among equal counts the first channel stays the one that is reported.
        if (!worst || data.stuckCount > m_channels[*worst].stuckCount)
            worst = channel;
    }
    // In the middle of a poll, neither the board's data points could be fetched nor the others polled.
    if (!worst || m_channels[*worst].stuckCount < stuckLimit || link::isPolling())
        return;
    reportAndShow(
        {.SysEventType = EventType::Audit, .SysEventID = StuckPortsEvent, .Brd = board, .Chan = *worst});
    SuspendAndResetBoard(board);
}

void ChannelAudit::SuspendAndResetBoard(int board)
{
    for (const int channel : link::channelsOf(board)) {
        if (stateOf(channel) == Active)
            link::stopForSafety(channel, link::ProblemBit::AuditStop);
        // Cleared for all channels of the board, or the next look would find the limit reached
        // still and reset the board again.
        m_channels[channel].stuckCount = 0;
    }
    reportAndShow({.SysEventType = EventType::Audit, .SysEventID = BoardResetBeginsEvent, .Brd = board});
    // Polls the board alone, to fetch its data points while it still has them. The active channels
    // are stopped before this, so that they don't go on producing new ones.
    for (int poll = 0; poll < pollsBeforeReset; ++poll)
        PollTester(qint16(board), 0, pollCaller);
    link::ResetAndReloadBoard(board);
    // This time each channel is stopped whatever its state, since the board has just been loaded
    // anew.
    for (const int channel : link::channelsOf(board))
        link::stopForSafety(channel, link::ProblemBit::AuditStop);
    reportAndShow({.SysEventType = EventType::Audit, .SysEventID = BoardResetDoneEvent, .Brd = board});
}

void CheckProblemSuspendsAll()
{
    if (!settings().ProblemSuspendsAll)
        return;
    const auto channels = std::views::iota(0, base::channelCount());
    const auto cause = std::ranges::find_if(channels, suspendsOthers);
    // The second condition also keeps the event below from being reported at each tick while the
    // problem lasts: after the first time nothing goes on any more.
    if (cause == channels.end() || std::ranges::none_of(channels, goesOn))
        return;
    // What falls silent in a power failure is most likely back behind it, and then they all go on.
    const bool isOutage = std::ranges::none_of(
        channels, [](int channel) { return stateOf(channel) == Problem && suspendsOthers(channel); });
    // With no channel in Problem, the causes are all boards without contact. While the power is
    // awaited the decision is left to a later tick.
    if (isOutage && awaitsPower())
        return;
    // An outage is first handed to the power failure's own suspension, which can resume the tests
    // later. If that declines, or a channel has a real problem, the plain suspension is used.
    if (!isOutage || !suspendAllForPowerFailure())
        suspendAll();
    // Names the first channel found, even when several are in trouble.
    reportForChannel(*cause, {.SysEventType = EventType::Normal, .SysEventID = problemSuspendedAllEvent});
}

} // namespace engine::watchdogs
