#include "engine/watchdogs/powerfail/suspension.h"

#include "engine/api/start.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/firmware/setup.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/otherboards.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/channel/resume.h"
#include "engine/start/loading/startmessage.h"
#include "engine/watchdogs/events.h"
#include "engine/watchdogs/powerfail/powerfail.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/suspending.h"
#include "records/system.h"

#include <QScopedValueRollback>

#include <ranges>

namespace engine::watchdogs {
namespace {

using base::shared;
using enum records::ChannelState;

constexpr quint8 powerFailBit = 0x20; // of RF1
constexpr double pauseAfterStart = 0.05;

auto urgencyOf(int channel)
{
    const link::Mode mode = link::modeOf(shared().status[channel]);
    return std::pair(link::isCharging(mode)      ? 0
                     : link::isDischarging(mode) ? 1
                                                 : 2,
                     shared().extParams[channel].BrdPos);
}

std::vector<int> channelsByUrgency(const std::function<bool(int channel)> &isMeant)
{
    std::vector<int> channels;
    std::ranges::copy_if(std::views::iota(0, base::channelCount()), std::back_inserter(channels), isMeant);
    std::ranges::stable_sort(channels, {}, urgencyOf);
    return channels;
}

// Returns whether the channel was stopped. On system type 1 that comes with its next status.
bool stopForPowerFailure(int channel)
{
    if (base::settings().SystemType == 1) {
        shared().positions[channel].Flags |= records::powerFailurePendingFlag;
        return false;
    }
    const bool hadToStand = link::mustStand(channel);
    const int wishesWithThisStop = link::standstillWishes(channel) + 1;
    base::publishState(channel, PowerFail, base::Stored::Later);
    const bool isStopped = link::stopChannel(channel, link::Until::Resumed);
    if (!isStopped)
        base::publishState(channel, Active, base::Stored::Later); // the next sweep tries again
    // The state PowerFail keeps the channel standing, and no wish is needed. But somebody else may stop it
    // for longer, also in the polls of this stop.
    if (!hadToStand && link::standstillWishes(channel) == wishesWithThisStop)
        link::letRun(channel);
    return isStopped;
}

// No resume follows for such a channel: its partner program has to drive it anew. Returns whether it was one.
bool stopIfDrivenRemotely(int channel)
{
    if (!link::isDrivenRemotely(channel) || link::hasBeenStopped(channel))
        return false;
    link::stopChannel(channel, link::Until::Resumed);
    return true;
}

bool isBoardBack(int channel)
{
    return (link::boardOf(channel).PowerFailFlag & link::BoardAnswers)
           && *shared().downloadBoard != link::boardNumberOf(channel)
           && !link::hasYetToTakeTests(link::boardNumberOf(channel));
}

bool wasReset(int channel)
{
    const records::VBchInfoType &status = shared().status[channel];
    return link::modeOf(status) == link::Mode::Problem && records::isBoardReset(status.RF2);
}

// A channel that is being started, waits for its chamber or an analyzer, is out of reach or waits for its
// resume behind a reset isn't stopped. It needs a resume only when its board has lost its memory.
bool isLeftRunning(int channel)
{
    return link::isOneOf(shared().positions[channel].Stat, Starting, Waiting, EDA)
           || link::mayRunOutOfReach(channel) || (wasReset(channel) && link::goesOnUnlessStopped(channel));
}

// A board that is out of reach may have been reset, and one that is being set up has yet to tell of that.
bool needsResume(int channel)
{
    return link::standsForPowerFailure(channel) || wasReset(channel) || link::mayRunOutOfReach(channel)
           || link::hasYetToTakeTests(link::boardNumberOf(channel));
}

// Whether nobody has suspended the test, and it would go on when its board is back.
bool goesOnWithItsBoard(int channel)
{
    return isLeftRunning(channel) && needsResume(channel) && !link::standsForPowerFailure(channel);
}

// Whether the board has stopped the channel by itself, as for its voltage, before the program did or without
// hearing of that. A problem that an outage brings along is over with it.
bool hasOwnProblem(int channel)
{
    constexpr int noHeartbeat = 195, bufferFull = 255;
    const records::VBchInfoType &status = shared().status[channel];
    return link::modeOf(status) == link::Mode::Problem && !wasReset(channel)
           && !link::isOneOf(status.RF2, noHeartbeat, records::StopReason::LostCurrentControl, bufferFull);
}

// A channel that is not resumed keeps its state, for the operator to see.
bool resume(int channel)
{
    if (!base::arePlacesKnown())
        return false;
    if (shared().positions[channel].Stat == Problem) {
        ResumePosDLL(channel, 0);
        return shared().positions[channel].Stat != Problem;
    }
    if (neighbours::devices().DelayResume(channel)) // its battery is woken up first, and then it goes on
        return true;
    if (!start::CanResumeChannel(channel, false) || !start::ResumeAfterReload(channel) || hasPowerFailed())
        return false;
    base::publishState(channel, Starting, base::Stored::Later); // from where it follows its board again
    const records::VBchInfoType standing = shared().status[channel];
    if (!link::startChannel(channel)) {
        link::stopChannel(channel, link::Until::NextStart); // the command may have arrived all the same
        base::publishState(channel, PowerFail, base::Stored::Later);
        return false;
    }
    start::followStart(channel, standing);
    link::WaitPolling(pauseAfterStart);
    return true;
}

} // namespace

bool hasPowerFailed()
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if ((shared().status[channel].RF1 & powerFailBit)
            && (link::boardOf(channel).PowerFailFlag & link::SensesPowerFailure))
            return true;
    }
    return false;
}

void stopCellsAhead()
{
    link::stopAhead(channelsByUrgency([](int channel) {
        return shared().positions[channel].Stat == Active || link::isDrivenRemotely(channel);
    }));
}

bool Suspension::suspendRunning(bool markForResume)
{
    if (markForResume)
        markRunning();
    const std::vector<int> running = channelsByUrgency([=](int channel) {
        return shared().positions[channel].Stat == Active || (!markForResume && goesOnWithItsBoard(channel));
    });
    stopCellsAhead();
    std::vector<int> stopped;
    for (const int channel : running) {
        if (suspend(channel, markForResume))
            stopped.push_back(channel);
    }
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (stopIfDrivenRemotely(channel))
            stopped.push_back(channel);
    }
    std::ranges::for_each(stopped, reportSuspended); // the log's disk may have lost its power, too
    return !running.empty();
}

void Suspension::suspendTest(int channel, bool markForResume)
{
    if (suspend(channel, markForResume))
        reportSuspended(channel);
}

bool Suspension::suspend(int channel, bool markForResume)
{
    if (markForResume)
        mark(channel);
    m_outcome.hasSuspended = true;
    return stopForPowerFailure(channel);
}

void Suspension::takeOverStopped()
{
    for (const int channel : link::justStoppedForOtherBoards()) {
        base::publishState(channel, PowerFail, base::Stored::Later);
        link::letRun(channel); // its state keeps it standing
        mark(channel);
        m_takenOver.insert(channel);
        base::storePosition(channel);
    }
}

void Suspension::markRunning()
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (shared().positions[channel].Stat == Active || isLeftRunning(channel))
            mark(channel);
    }
}

bool Suspension::willResume(int channel) const
{
    // Behind the failure the boards come back one after the other.
    const bool isBoardAwaited =
        link::mayRunOutOfReach(channel)
        && (PFState() == PowerState::Idle || link::willTakeTests(link::boardNumberOf(channel)));
    return (m_marked.contains(channel) || m_resuming == channel)
           && (shared().positions[channel].Stat == PowerFail || wasReset(channel) || isBoardAwaited);
}

void Suspension::mark(int channel)
{
    if (link::mustStand(channel)) // for another reason
        return;
    m_marked.insert(channel);
    m_outcome.leftBehind.erase(channel);
    m_takenOver.erase(channel);
    m_leftToOperator.erase(channel);
}

void Suspension::leaveResetToOperator()
{
    std::ranges::copy_if(m_marked, std::inserter(m_leftToOperator, m_leftToOperator.end()), [](int channel) {
        return wasReset(channel) || link::hasYetToTakeTests(link::boardNumberOf(channel));
    });
}

bool Suspension::mustStay(int channel) const
{
    return link::mustStand(channel) || m_leftToOperator.contains(channel)
           || (shared().positions[channel].Stat == PowerFail && hasOwnProblem(channel)
               && !m_takenOver.contains(channel));
}

void Suspension::beginResume()
{
    std::erase_if(m_marked, [](int channel) { return !needsResume(channel); });
    if (m_marked.empty())
        return;
    for (int board = 0; board < base::settings().Channel_Controller_Boards; ++board) {
        shared().boards[board].PowerFailFlag &= ~link::BoardAnswers;
        link::renewShellOutputs(board);
        m_contacts.insert_or_assign(board, link::ContactWait(board));
    }
    m_patience = link::Patience(link::contactDelayMs() * (base::settings().Channel_Controller_Boards + 1)
                                + 1000 * std::max<int>(1, base::settings().Power_Fail_Restart_Time));
}

// A board that has missed the stop, as behind a network switch without power, gets it again first.
bool Suspension::isReady(int channel)
{
    const int board = link::contactBoardOf(channel);
    return m_contacts.try_emplace(board, board).first->second.isOver() && !link::hasLostOutputs(board)
           && isBoardBack(channel) && !link::awaitOtherBoards(channel) && !link::isStopPending(channel);
}

Suspension::Next Suspension::prepareResume(int channel)
{
    const records::VBPositionData &position = shared().positions[channel];
    if (mustStay(channel)) {
        if (position.Stat == PowerFail)
            base::publishState(channel, Suspended); // from where it follows its board again
        return Next::Nothing;
    }
    const bool isYetToBeSuspended = position.Flags & records::powerFailurePendingFlag;
    if (position.Stat != PowerFail && position.Stat != NoController && !isYetToBeSuspended
        && isBoardBack(channel) && !wasReset(channel))
        return Next::Nothing;
    const bool stands =
        position.Stat == PowerFail || (position.Stat == Problem && link::FindOtherActiveChannel(channel));
    // The test goes on from the last point that its board has in store. The polls may bring a new failure, or
    // a stop.
    return stands && isReady(channel) && link::fetchDataPoints(channel) && !hasPowerFailed()
                   && !mustStay(channel)
               ? Next::Resume
               : Next::Wait;
}

bool Suspension::resumeNext()
{
    bool isWaiting = true;
    // The waits poll, and a new failure that they bring changes the marks.
    for (const int channel : std::set(m_marked)) {
        const Next next = prepareResume(channel);
        if (next == Next::Wait)
            continue;
        m_marked.erase(channel);
        if (next == Next::Nothing)
            continue;
        const QScopedValueRollback resuming(m_resuming, std::optional(channel));
        if (resume(channel))
            m_outcome.hasResumed = true;
        else if (mustStay(channel) || hasPowerFailed()) // since this look; the next one decides
            m_marked.insert(channel);
        else
            m_outcome.leftBehind.insert(channel);
        isWaiting = false;
        break;
    }
    const bool awaitsItsTurn = std::ranges::any_of(m_marked, link::isAnotherBeingStarted);
    if (m_patience.isOver() && isWaiting && !awaitsItsTurn && !hasPowerFailed()) {
        if (!m_outcome.hasSuspended) // a board may have been silent for days
            std::erase_if(m_marked, link::mayRunOutOfReach);
        m_outcome.leftBehind.merge(std::exchange(m_marked, {}));
    }
    return !m_marked.empty();
}

} // namespace engine::watchdogs
