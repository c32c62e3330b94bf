#include "frontend/start/suspend/commands.h"

#include "frontend/maintenance/users/rights.h"
#include "frontend/maintenance/users/session.h"
#include "frontend/startup/engine/channelcommands.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/channelcells.h"
#include "frontend/startup/state/state.h"
#include "platform/messages.h"
#include "platform/notices.h"
#include "platform/oneof.h"
#include "platform/texts/namedbynumber.h"
#include "records/positionflags.h"
#include "records/suspending.h"

#include <QScopedValueRollback>
#include <QTimer>

#include <map>
#include <set>

namespace frontend::start {
namespace {

using enum ChannelState;
using platform::Button;

constexpr Right right = Right::SuspendResumeReset;
constexpr int maxResumedAtOnce = 48;

std::optional<ChannelRange> lastRange;

bool isResumable(int channel)
{
    return platform::isOneOf(stateOf(channel), Suspended, Problem, ShutDown, EDA) && !needsReset(channel);
}

// It reads as before until its board tells of the stop: behind an outage, after all that it has stored. A
// board that has just come back shows its tests as free, and one out of reach takes its free channels along.
bool isStopOnItsWay(int channel)
{
    const records::VBPositionData &position = state().positions[channel];
    return (position.PendingFlags & records::mustStandFlag)
           && (platform::isOneOf(position.Stat, Active, Waiting, Starting)
               || (platform::isOneOf(position.Stat, NoController, Available) && position.HdrPtr != 0));
}

std::vector<int> channelsWhere(int first, int last, bool (*isMeant)(int channel))
{
    std::vector<int> channels;
    for (int channel = first; channel <= last; ++channel) {
        if (isMeant(channel))
            channels.push_back(channel);
    }
    return channels;
}

int pausedChannels()
{
    int count = 0;
    for (int channel = 0; channel < channelCount(); ++channel)
        count += stateOf(channel) == Suspended && state().status[channel].RF2 == records::StopReason::Paused;
    return count;
}

std::vector<qint64> shownNumbers(const std::vector<int> &channels)
{
    std::vector<qint64> numbers;
    std::ranges::transform(channels, std::back_inserter(numbers), shownNumber);
    return numbers;
}

// Suspends channels as far as the operator may, and then names those that go on.
class SuspendCommand
{
public:
    // `sweep` calls `suspend` for each channel. What needs no login stands before one is asked for, and what
    // that allows before any message.
    void carryOut(const std::function<void()> &sweep)
    {
        sweep();
        if (m_rights.logIn()) {
            m_refused.clear();
            sweep();
        }
        tellWhatGoesOn();
    }

    // No event may run before they are suspended.
    void stopAhead(std::vector<int> channels)
    {
        std::erase_if(channels, [this](int channel) {
            return m_stopped.contains(channel) || !m_rights.admitUnasked(channel);
        });
        dll::StopAhead(channels.data(), qint32(channels.size()));
    }

    // False also for one that it has stopped before.
    bool suspend(int channel)
    {
        if (m_stopped.contains(channel))
            return false;
        const bool isAllowed = m_rights.admitUnasked(channel);
        if (isAllowed) {
            stopChannel(channel);
            m_stopped.insert(channel);
        } else {
            m_refused.push_back(channel);
        }
        return isAllowed;
    }

private:
    void tellWhatGoesOn()
    {
        if (m_rights.isCancelled() && m_stopped.empty()) // and so is the command
            return;
        std::erase_if(m_refused, [](int channel) { return !goesOn(channel); });
        const QString channels = platform::namedByNumber("channel", shownNumbers(m_refused)) + '.';
        if (m_rights.isInvalid())
            return alert(m_rights.refusal()
                         + (m_refused.empty() ? QString() : " Not suspended: " + channels));
        if (m_refused.empty())
            return;
        if (m_rights.hasAskedForLogin())
            return alert("Not suspended, since you lack the right: " + channels);
        alert("Not suspended, since " + m_loggedIn + " is logged in and lacks the right: " + channels
              + " To suspend them, choose \"Log in\" under \"Actions\" and suspend again.");
    }

    const QString m_loggedIn = session().CurrentUserName;
    RightsOfCommand m_rights{right};
    std::set<int> m_stopped;
    std::vector<int> m_refused;
};

// By its state: the boards of system type 3 report such a stop as an ordinary one.
bool wasStoppedForSafety(int channel)
{
    constexpr int noHeartbeat = 195, bufferFull = 255;
    using namespace records::StopReason;
    return stateOf(channel) == Problem
           && !platform::isOneOf(state().status[channel].RF2, noHeartbeat, BoardResetRecorded, BoardReset,
                                 LostCurrentControl, bufferFull);
}

bool wasSuspendedAlone(int channel)
{
    return state().positions[channel].PendingFlags & records::suspendedAloneFlag;
}

// By its procedure, until somebody has weighed its cell. A suspended measurement has another mode. A full
// disk shuts down what stands, too.
bool isPaused(int channel)
{
    const records::VBchInfoType &status = state().status[channel];
    return platform::isOneOf(stateOf(channel), Suspended, ShutDown)
           && records::modeOf(status) == records::Mode::Suspended
           && status.RF2 == records::StopReason::Paused;
}

// By one command or alarm. A measurement that runs has the state of a suspended one.
bool wasStoppedWithOthers(int channel)
{
    const bool stands =
        stateOf(channel) != EDA || state().positions[channel].PendingFlags & records::mustStandFlag;
    return stands && !wasStoppedForSafety(channel) && !wasSuspendedAlone(channel) && !isPaused(channel);
}

// As far as the operator may, in the order in which they are resumed.
std::vector<int> resumableChannels(int first, int last)
{
    RightsOfCommand rights(right);
    std::vector<int> channels;
    for (int channel = first; channel <= last; ++channel) {
        if ((isResumable(channel) || isStopOnItsWay(channel)) && rights.IsAllowed(channel))
            channels.push_back(channel);
    }
    // Left among those for the next command, the cause would suspend the others again.
    if (settings().ProblemSuspendsAll)
        std::ranges::stable_partition(channels, [](int channel) { return stateOf(channel) == Problem; });
    return channels;
}

// What somebody has to weigh before its cell goes on.
struct Reasons {
    bool safety, alone, pause;

    static Reasons of(int channel)
    {
        return {wasStoppedForSafety(channel), wasSuspendedAlone(channel), isPaused(channel)};
    }
    bool hold(const Reasons &others) const
    {
        return safety >= others.safety && alone >= others.alone && pause >= others.pause;
    }
};

// Cells whose resumption is asked about. One that runs meanwhile, or is stopped for one more reason, leaves.
// Its board may fall silent for a while.
class StandingCells
{
public:
    explicit StandingCells(const std::vector<int> &channels)
    {
        constexpr std::chrono::milliseconds interval(20); // a cell runs for longer
        for (const int channel : channels)
            m_cells.emplace(channel, Reasons::of(channel));
        m_watch.callOnTimeout(
            [this] { std::erase_if(m_cells, [](const auto &cell) { return runs(cell.first); }); });
        m_watch.start(interval);
    }

    bool has(int channel) const { return isResumable(channel) && stands(channel); }
    bool hasOutOfReach(int channel) const { return stateOf(channel) == NoController && stands(channel); }
    bool hasStopOnItsWay(int channel) const { return isStopOnItsWay(channel) && stands(channel); }

private:
    bool stands(int channel) const
    {
        const auto cell = m_cells.find(channel);
        return cell != m_cells.end() && cell->second.hold(Reasons::of(channel));
    }
    // A measurement that stands has the state of one that runs.
    static bool runs(int channel) { return !isResumable(channel) && goesOn(channel); }

    std::map<int, Reasons> m_cells;
    QTimer m_watch;
};

// "No" resumes the others.
Button confirmResumeOf(const std::vector<int> &channels)
{
    return platform::ask({.text = "These channels were stopped for a reason of their own: "
                                  + platform::listOfNumbers(shownNumbers(channels))
                                  + ". Resume them as well?",
                          .severity = platform::Severity::Warning,
                          .buttons = {Button::Yes, Button::No, Button::Cancel},
                          .enter = Button::No});
}

// Beside the operator's work: he may be about to stop the next cell.
void tellOfLeft(const std::vector<int> &channels, const QString &cause)
{
    // Never destroyed: where the screen is lost the program ends by exit(), and can close no box any more.
    static auto *notices = new platform::Notices;
    const auto hasChanged = [](int channel) {
        const bool isCleared = stateOf(channel) == Available && state().positions[channel].HdrPtr == 0;
        return isCleared || stateOf(channel) == Completed || (!isResumable(channel) && goesOn(channel));
    };
    if (channels.empty())
        return;
    notices->tell([=, left = channels]() mutable {
        std::erase_if(left, hasChanged);
        return left.empty() ? QString()
                            : "Not resumed, since the board " + cause + ": "
                                  + platform::namedByNumber("channel", shownNumbers(left))
                                  + ". Resume again as soon as it does.";
    });
}

struct Resumed {
    int found;       // more than `most` are left standing
    bool areAnyLeft; // for their boards
};

// Asks once about the cells that stand on purpose, and leaves those that somebody has stopped since. Nothing
// if the question was cancelled.
std::optional<Resumed> resumeTogether(const std::vector<int> &channels,
                                      const std::function<bool(int)> &standsOnPurpose,
                                      int most = std::numeric_limits<int>::max())
{
    std::set<int> onPurpose;
    std::ranges::copy_if(channels, std::inserter(onPurpose, onPurpose.end()), standsOnPurpose);
    const StandingCells standing(channels);
    const Button answer =
        onPurpose.empty() ? Button::No : confirmResumeOf({onPurpose.begin(), onPurpose.end()});
    if (answer == Button::Cancel)
        return std::nullopt;
    const QScopedValueRollback together(state().BatchResume, true);
    int found = 0;
    std::vector<int> outOfReach, beingStopped;
    for (const int channel : channels) {
        const bool isMeant = onPurpose.contains(channel) ? answer == Button::Yes : !standsOnPurpose(channel);
        if (isMeant && standing.has(channel) && ++found <= most)
            ResumeChannel(channel);
        else if (isMeant && standing.hasOutOfReach(channel))
            outOfReach.push_back(channel);
        else if (isMeant && standing.hasStopOnItsWay(channel)) // the engine would wait for each in turn
            beingStopped.push_back(channel);
    }
    tellOfLeft(outOfReach, "does not answer");
    tellOfLeft(beingStopped, "has yet to tell of the stop");
    return Resumed{found, !outOfReach.empty() || !beingStopped.empty()};
}

} // namespace

void suspendSelected(int channel)
{
    if (IsAllowed(right, drivingChannel(channel)))
        suspendForOperator(channel);
}

void suspendRange()
{
    const std::optional<ChannelRange> range = lastRange = AskChannelRange();
    if (!range)
        return alert("The range must be a valid channel number.Channel  0 was entered");
    SuspendCommand command;
    command.carryOut([&] {
        const std::vector<int> channels = channelsWhere(drivingChannel(range->first), range->last, goesOn);
        command.stopAhead(channels);
        for (const int channel : channels) {
            if (command.suspend(channel))
                state().suspendedWithRange.insert(channel);
            pollMeanwhile();
        }
    });
}

void suspendAll()
{
    SuspendCommand command;
    command.carryOut([&] {
        const std::vector<int> channels =
            channelsWhere(0, channelCount() - 1, [](int channel) { return stateOf(channel) != Blocked; });
        command.stopAhead(channels);
        for (const int channel : channels) {
            if (command.suspend(channel))
                state().suspendedWithRange.erase(channel);
            pollMeanwhile();
        }
    });
}

std::optional<ChannelRange> suspendedRange()
{
    return lastRange;
}

void resumeSelected(const Aim &aim)
{
    const int driving = drivingChannel(aim.channel);
    if (!IsAllowed(right, driving) || stateOf(driving) == SMBRefresh)
        return;
    const bool standsAsMeant = aim.isBeingSuspended && stateOf(driving) == Suspended;
    if (requireUnchanged(aim, standsAsMeant ? Needed::SameTest : Needed::NotStopped))
        ResumeChannel(driving);
}

void resumeRange(const ChannelRange &range)
{
    const int first = drivingChannel(range.first);
    const auto resumed = resumeTogether(resumableChannels(first, range.last), [](int channel) {
        const bool stoodBefore = stateOf(channel) != EDA && !state().suspendedWithRange.contains(channel);
        return stoodBefore || wasStoppedForSafety(channel) || wasSuspendedAlone(channel) || isPaused(channel);
    });
    if (!resumed || resumed->areAnyLeft) // then the range is offered again
        return;
    if (lastRange == range)
        lastRange.reset();
    std::set<int> &known = state().suspendedWithRange;
    known.erase(known.lower_bound(first), known.upper_bound(range.last));
}

void resumeAll()
{
    if (pausedChannels() > maxResumedAtOnce
        && !confirmCommand(
            "Max 48 paused channels can be resumed simultaneously. Resume the first 48 paused channels?"))
        return;
    const std::vector<int> channels = resumableChannels(0, channelCount() - 1);
    // One that was suspended alone is easily meant, but not among others. So is a paused one, but not among
    // those that were stopped together.
    const bool areMixed = !std::ranges::all_of(channels, wasSuspendedAlone);
    const bool anyTogether = std::ranges::any_of(channels, wasStoppedWithOthers);
    const auto resumed = resumeTogether(
        channels,
        [=](int channel) {
            return wasStoppedForSafety(channel) || (areMixed && wasSuspendedAlone(channel))
                   || (anyTogether && isPaused(channel));
        },
        maxResumedAtOnce);
    if (!resumed)
        return;
    lastRange.reset();
    state().suspendedWithRange.clear();
    if (resumed->found > maxResumedAtOnce)
        postAlert(QString("Channels that are still suspended: %1. Only 48 are resumed at a time. Choose "
                          "\"All Suspended or Shutdown\" again as soon as these run.")
                      .arg(resumed->found - maxResumedAtOnce));
}

void resumeAfterPowerFailure(const Aim &aim)
{
    const int driving = drivingChannel(aim.channel);
    if (!IsAllowed(right, driving))
        return;
    if (stateOf(driving) != PowerFail) {
        const char *advice = isResumable(driving) ? " To resume it, choose \"Selected Channel\"." : "";
        return alert(QString("Channel %1 does not read \"PWR Fail\".").arg(shownNumber(aim.channel))
                     + advice);
    }
    if (confirmCommand("This Channel has been SHUTDOWN due to POWER FAIL! Continue?")
        && stateOf(driving) == PowerFail && requireUnchanged(aim, Needed::NotStopped))
        ResumeChannel(driving);
}

void resumeAllAfterPowerFailure()
{
    // If the boards alone had no power, their tests read "Problem".
    if (std::ranges::none_of(state().positions, [](const auto &each) { return each.Stat == PowerFail; }))
        return alert("No channel reads \"PWR Fail\". To resume those that read \"Problem\", choose \"All "
                     "Suspended or Shutdown\".");
    if (!confirmCommand("These Channels have been SHUTDOWN due to POWER FAIL! Continue?"))
        return;
    const QScopedValueRollback together(state().BatchResume, true);
    RightsOfCommand rights(right);
    for (int channel = 0; channel < channelCount(); ++channel) {
        if (stateOf(channel) == PowerFail && rights.IsAllowed(channel)) {
            changeState(channel, Suspended);
            ResumeChannel(channel);
        }
    }
}

} // namespace frontend::start
