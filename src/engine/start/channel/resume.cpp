#include "engine/start/channel/resume.h"

#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/neighbours/remote.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/supervision/lostboards.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/reload.h"
#include "engine/start/channel/resumes.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/events.h"
#include "engine/start/files/datafile.h"
#include "engine/start/files/storedprocedure.h"
#include "engine/start/loading/download.h"
#include "engine/start/loading/startmessage.h"
#include "engine/start/request/chamber.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/request/startflags.h"
#include "platform/notices.h"
#include "platform/texts/namedbynumber.h"
#include "records/channel.h"
#include "records/procedures/compiled.h"
#include "records/suspending.h"

#include <map>

namespace engine::start {
namespace {

using namespace records;
using base::shared;
using link::isOneOf;
using enum ChannelState;

enum Event : int { Resumed = 3, ReloadFailed = 26 };

struct NotResumed {
    using Channels = std::map<int, int>; // with the wishes that each had to stand
    std::weak_ptr<Channels> channels;    // until the operator has closed the box
    platform::Notices notices;
};

constinit UnitOf<NotResumed> notResumed;

void reportResume(int channel, const VBchInfoType &stopped)
{
    constexpr int byResumeCommand = 1;
    neighbours::exec().TestResumeEvent(channel, stopped.Step, stopped.test_time, byResumeCommand);
}

// Returns whether the channel's board has nothing to start: it waits for the procedure that is to be called,
// or comes next. Or the power has failed as the last procedure ended, and nobody has seen that.
bool askWhetherBehindProcedure(int channel)
{
    constexpr int caller = 4;
    const auto isAtCall = [&] { return link::modeOf(shared().status[channel]) == link::Mode::NeedsPc; };
    if (isAtCall()) // the status may be older than the stop
        link::pollUntil(channel, caller, [](link::Mode mode) { return mode != link::Mode::NeedsPc; });
    const VBPositionData &position = shared().positions[channel];
    return isAtCall()
           || (link::modeOf(shared().status[channel]) == link::Mode::EndOfProcedure
               && (position.SubLvl != 0 || position.RegimePos != 0 || position.Stat == PowerFail));
}

// Whether the channel has been stopped, and reads as before until its board tells of that.
bool isStopOnItsWay(int channel)
{
    const ChannelState state = shared().positions[channel].Stat;
    const bool readsAsRunning = isOneOf(state, Active, Waiting)
                                || (state == Starting && link::runs(link::modeOf(shared().status[channel])));
    return readsAsRunning && link::hasBeenStopped(channel);
}

// Returns whether it is suspended then, and not for an alarm or a limit as well, of which nobody has heard
// yet.
bool awaitSuspension(int channel)
{
    constexpr int caller = 4;
    link::pollUntil(channel, caller, [](link::Mode mode) { return !link::runs(mode); });
    const VBchInfoType &status = shared().status[channel];
    link::UpdateChannelState(int(link::modeOf(status)), status.RF2, channel);
    return shared().positions[channel].Stat == Suspended && link::isStoppedByOperatorAlone(channel);
}

// As in a multi-level pulse, which takes no stop before its end.
bool hasYetToBeStopped(int channel, ChannelState state)
{
    return state == Active && link::mustStand(channel) && link::isStoppedByOperatorAlone(channel);
}

void callOffStop(int channel)
{
    link::letRun(channel);
    reportResume(channel, shared().status[channel]);
}

QString notResumedText(const std::vector<qint64> &channels)
{
    const char *text = channels.size() == 1
                           ? "Channel %1 was not resumed, because its board has yet to tell that it stands. "
                             "Resume it when it shows as suspended."
                           : "Channels %1 were not resumed, because their boards have yet to tell that they "
                             "stand. Resume them when they show as suspended.";
    return QString(text).arg(platform::listOfNumbers(channels));
}

// Behind an outage the board tells of the stop only after all that it has stored. A usual message box would
// take the keys with which the operator stops the next cell.
void tellIfStopIsOnItsWay(int channel)
{
    if (!isStopOnItsWay(channel))
        return;
    if (neighbours::remote().isServingRequest())
        return link::ShowStatusText(notResumedText({base::shownNumber(channel)}));
    auto channels = notResumed->channels.lock();
    if (!channels)
        notResumed->channels = channels = std::make_shared<NotResumed::Channels>();
    (*channels)[channel] = link::standstillWishes(channel);
    notResumed->notices.tell([=] {
        // It goes on, has ended or is cleared, or somebody has stopped it for a new reason.
        std::erase_if(*channels, [](const auto &each) {
            const VBPositionData &position = shared().positions[each.first];
            return position.HdrPtr == 0 || position.Stat == Completed || link::goesOnUnlessStopped(each.first)
                   || link::standstillWishes(each.first) != each.second;
        });
        std::vector<qint64> numbers;
        for (const auto &[each, wishes] : *channels)
            numbers.push_back(base::shownNumber(each));
        return numbers.empty() ? QString() : notResumedText(numbers);
    });
}

void resumeMeasurement(int channel)
{
    link::letRun(channel);
    neighbours::instruments().ResumeFRA(channel);
}

// Makes the channel active again. The state machine then does what follows the end of its procedure, or its
// call.
void goOnBehindProcedure(int channel)
{
    link::letRun(channel);
    link::cancelPendingStop(channel);
    link::setEndDealtWith(shared().positions[channel], false);
    neighbours::instruments().ResumeFRA(channel); // it may stand at a step that was being measured
    base::publishState(channel, Active);
    reportResume(channel, shared().status[channel]);
}

// The regime's next line was not loaded: its file was missing, or the data of the line before could not be
// archived.
bool hasMissedNextLine(int channel, ChannelState state)
{
    const VBPositionData &position = shared().positions[channel];
    if (isLineDue(position) && !link::isEndDealtWith(position)) // not even tried
        return true;
    return state == Problem && position.RegimePos != 0
           && (isLineDue(position) || link::modeOf(shared().status[channel]) == link::Mode::EndOfProcedure);
}

// While the data file is away it counts as begun: a new start would play its waveform from the beginning.
bool hasBegunProcedure(int channel)
{
    return DataFile::ofChannel(channel).map(&DataFile::hasRecordOfProcedure).value_or(true);
}

// An idle board has no test, or has lost it in a reset.
bool isIdle(int channel)
{
    return link::modeOf(shared().status[channel]) == link::Mode::Idle;
}

// A board that was reset gives no reason for the channel's standstill.
bool standsAfterReset(int channel)
{
    const VBchInfoType &status = shared().status[channel];
    const bool hasTest = shared().positions[channel].HdrPtr != 0;
    return hasTest && (isIdle(channel) || (link::modeOf(status) == link::Mode::Suspended && status.RF2 == 0));
}

bool isStoppedBeforeItsStart(int channel, ChannelState state)
{
    return link::mustStand(channel)
           && (isOneOf(state, Start, Starting)
               || (isOneOf(state, Suspended, ShutDown) && isIdle(channel) && !hasBegunProcedure(channel)));
}

// A board that falls silent takes its free channels along.
bool wasFree(int channel, ChannelState state)
{
    return state == NoController && shared().positions[channel].HdrPtr == 0
           && !(base::ownsDataFile(channel) && base::hasActiveDataFile(channel));
}

void goOnWithStart(int channel, ChannelState state)
{
    if (state == Start) // not loaded yet, and perhaps not confirmed
        return link::letRun(channel);
    VBPositionData &position = shared().positions[channel];
    const bool isLoaded = !isLineDue(position);
    if (!isLoaded)
        pendingStart(channel).isResumedLine = true;
    if (isLoaded && state != Starting) // its board may have been reset since, and would be at the end at once
        position.PendingFlags |= mustLoadFlag;
    // Stored as one: suspended without the wish to stand, it would count as free in the program's next run.
    base::publishState(channel, isLoaded ? Starting : Start, base::Stored::Later);
    link::letRun(channel);
    base::storePosition(channel);
    if (isLoaded)
        startWithNextCall(channel);
    *shared().startPending = wordTrue;
}

// A board that is out of reach may be back at any moment, and the load would set a test back that has gone on
// there.
bool runsOutOfReach(int channel)
{
    const int board = link::boardNumberOf(channel);
    return link::runs(link::modeOf(shared().status[channel])) && !link::isThere(board)
           && !link::hasYetToTakeTests(board);
}

void resume(int channel, bool withOthers)
{
    constexpr double restAfterStart = 0.1;
    const VBchInfoType stopped = shared().status[channel];
    if (runsOutOfReach(channel))
        return tell(QString("Channel %1 was not resumed, because its board is out of reach. Its test may "
                            "still be running there.")
                        .arg(base::shownNumber(channel)));
    if (!(allowsResume(channel) || standsAfterReset(channel)) || !CanResumeChannel(channel, false))
        return;
    // A system that runs one channel at a time has to see this one run before it takes the next.
    if ((withOthers && !link::isHighPowerSystem()) || link::hasYetToTakeTests(link::boardNumberOf(channel)))
        return resumeWithOthers(channel);
    if (reloadAtOnce(channel)) {
        goOn(channel, stopped);
        link::restBoard(link::boardNumberOf(channel), restAfterStart);
    }
}

// Only an operator is told: a client may ask again each second.
void tellOfReset(int channel)
{
    if (!neighbours::remote().isServingRequest())
        base::ShowSafeMessage(
            QString("Channel %1 can't be resumed after problem %2. Reset it; its test can go "
                    "on from the archive.")
                .arg(base::shownNumber(channel))
                .arg(shared().status[channel].RF2));
}

Result<dlAlgParam> storedStep(int channel, int step)
{
    dlAlgParam stored{};
    if (boardsHoldOneStep()) {
        base::GetCompiledStep(channel, step, stored);
        return stored;
    }
    if (base::ActiveDataFileMask(channel).isEmpty())
        return stored;
    return DataFile::ofChannel(channel).and_then([&](const DataFile &file) {
        return file.lastSection().and_then([&](const FileSection &last) {
            return file.file().recordAt<dlAlgParam>(last.header.testAlgPtr - 1
                                                    + (stepTablePrefix + step) * qint64(sizeof stored));
        });
    });
}

} // namespace

Unit &resumeNoticesUnit()
{
    return notResumed;
}

link::BoardWork reloadStopped(int channel)
{
    link::stopChannel(channel, link::Until::NextStart);
    link::fetchDataPoints(channel);
    const Result<void> loaded = co_await ReloadChannelProcedure(channel);
    if (!loaded) {
        const QString text =
            QString("Channel %1 was not resumed. ").arg(base::shownNumber(channel)) + loaded.error();
        reportChannelEvent(
            channel, {.SysEventType = EventType::Normal, .SysEventID = ReloadFailed, .WinErrorStr = text});
        base::ShowSafeMessage(text);
    }
    co_return loaded;
}

void goOn(int channel, const VBchInfoType &stopped)
{
    constexpr int caller = 4;
    constexpr double restBeforeStep = 0.1;
    VBPositionData &position = shared().positions[channel];
    link::letRun(channel);
    if (hasCANChambers())
        restartCANChamber(channel);
    const VBchInfoType standing = shared().status[channel];
    if (!link::startChannel(channel))
        return;
    // A pause has no end of its own: resuming it means leaving it.
    const bool isPaused = stopped.RF2 == StopReason::Paused;
    if (!isPaused) // or else by its last status the channel would still stand
        link::pollUntil(channel, caller, [](link::Mode mode) {
            return !isOneOf(mode, link::Mode::Suspended, link::Mode::Problem);
        });
    base::publishState(channel, Starting, base::Stored::Later);
    followStart(channel, standing);
    if (isPaused) {
        link::restBoard(link::boardNumberOf(channel), restBeforeStep);
        resetChamberState(position.EVchamber);
        ChForceStepDLL(channel);
    }
    base::storePosition(channel);
    reportResume(channel, stopped);
}

extern "C" void ResumePosDLL(qint32 channel, qint16 withOthers)
{
    base::guarded(Place::ResumePosDLL, [&] {
        if (base::arrays().startsAreHeld)
            return;
        if (link::isHighPowerSystem()) // or it would wait there for its turn with others
            link::finishSetUp(link::boardNumberOf(channel));
        if (isStopOnItsWay(channel) && !awaitSuspension(channel))
            return tellIfStopIsOnItsWay(channel);
        if (neighbours::devices().DelayResume(channel)) // and does the rest by itself
            return link::letRun(channel);
        if (!link::FindOtherActiveChannel(channel))
            return base::ShowSafeMessage(
                QString("Channel %1 was not resumed, because another one is being started. "
                        "Resume the channels of this system one after the other.")
                    .arg(base::shownNumber(channel)));
        const ChannelState state = shared().positions[channel].Stat; // the end of a refresh's hold changes it
        if (needsReset(shared().positions[channel], shared().status[channel], base::settings().SystemType))
            return tellOfReset(channel);
        reportChannelEvent(channel, {.SysEventType = EventType::Operation, .SysEventID = Resumed});
        link::forgetSuspendedAlone(channel);
        ResetR950onStart();
        if (state == EDA)
            resumeMeasurement(channel);
        else if (hasMissedNextLine(channel, state))
            goOnBehindProcedure(channel);
        else if (mustLoad(shared().positions[channel]) || isLineDue(shared().positions[channel])
                 || isStoppedBeforeItsStart(channel, state))
            goOnWithStart(channel, state);
        else if (hasYetToBeStopped(channel, state))
            callOffStop(channel);
        else if (isOneOf(state, Suspended, ShutDown, PowerFail) && askWhetherBehindProcedure(channel))
            goOnBehindProcedure(channel);
        else if (isInterrupted(state) && !wasFree(channel, state))
            resume(channel, withOthers);
    });
}

bool allowsResume(int channel)
{
    return records::allowsResume(shared().status[channel], base::settings().SystemType);
}

bool CanResumeChannel(int channel, bool inProblem)
{
    if (!isOneOf(base::settings().SystemType, 0, 6, 7) || link::boardOf(channel).activeChan != 0)
        return true;
    if (!inProblem && !isOneOf(shared().positions[channel].Stat, Problem, PowerFail, NoController))
        return true;
    if (!isPulse(ReadStoredStep(channel, shared().status[channel].Step)))
        return true;
    base::ShowSafeMessage("Cannot resume a multi-level pulse step from a problem state.");
    return false;
}

int ReadStoredStep(int channel, int step)
{
    return base::guarded(Place::ReadStoredStep, 0, [&] {
        return storedStep(channel, step).map([](dlAlgParam stored) { return stored.SType & modeCodeMask; });
    });
}

} // namespace engine::start
