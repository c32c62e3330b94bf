#include "engine/link/supervision/channelstate.h"

#include "engine/api/link.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/polling/decoding.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/chambers.h"
#include "engine/link/supervision/handover/regimes.h"
#include "engine/link/supervision/handover/subroutines.h"
#include "engine/link/supervision/handover/type1steps.h"
#include "engine/link/supervision/handover/unknownprocedures.h"
#include "engine/link/supervision/handover/waitingsteps.h"
#include "engine/link/supervision/strays.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/texts/text.h"
#include "records/devices/chambermode.h"
#include "records/devices/fra.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/positionflags.h"
#include "records/suspending.h"
#include "records/system.h"
#include "records/vocabulary.h"

#include <map>
#include <set>

namespace engine::link {
namespace {

using base::shared;
using records::ChannelState;
using enum records::ChannelState;

constexpr int channelCompleteEvent = 4;
constexpr int firstLoggedProblem = 155;
constexpr int problemEventOffset = 195;
constexpr int waitForConfirmation = -2; // of Initialization_Screen
constexpr int notOnMultiplexer = -1, notQueued = 0, suspendedInQueue = 3, leftTheQueue = 4;
constexpr int minVerificationPolls = 100;
constexpr platform::DateTime chamberGrace = 5.0 / 86400;

struct Pass {
    std::set<int> leftBehindOutage{};        // channels, of all passes since then
    std::map<int, qint64> boardsAskedAtUs{}; // to tell of their channels
    std::set<int> boardsWithNewWait{};
    int firstToChange = 0; // the first that the last pass had no time for
    std::optional<int> firstLeft{};
    quint64 changesEndMs = 0;
};

constinit UnitOf<Pass> pass;

// Others put a channel into these states and take it out again, whatever its board reports.
bool isHeld(ChannelState state)
{
    return isOneOf(state, Selected, Start, PowerFail, NoController, Blocked, RemoteMaintenance, NotUsed,
                   SMBRefresh);
}

void moveTo(int channel, ChannelState state)
{
    if (shared().positions[channel].Stat != state)
        base::publishState(channel, state);
}

// An analyzer's measurement that was suspended waits at its step for the resume.
bool hasSuspendedMeasurement(int channel, ChannelState state)
{
    return !isOneOf(state, Suspended, ShutDown)
           && neighbours::instruments().FRATestChanStat(channel) == suspendedInQueue;
}

// Between two procedures of a test the board stands, but the next one would start the cell.
bool waitsBetweenProcedures(int channel, ChannelState state, Mode mode)
{
    const records::VBPositionData &position = shared().positions[channel];
    if (mode == Mode::NeedsPc)
        return !hasSuspendedMeasurement(channel, state);
    if (mode != Mode::EndOfProcedure)
        return false;
    return position.SubLvl != 0
           || (position.RegimePos != 0 && !isEndDealtWith(position)
               && (isOneOf(state, Suspended, ShutDown) || hasNextRegimeLine(channel)));
}

// A chamber that serves this channel alone stops with it, but not right after it got its set point.
void shutDownOwnChamber(int channel, bool evenIfNeverSet)
{
    const int number = channel + 1;
    if (base::settings().Environmental_Chamber != records::CanChamberPerChannel
        || !shared().chambers.has(number))
        return;
    const platform::DateTime setTime = shared().chambers[number].ChamberSetTime;
    if (!(evenIfNeverSet ? setTime >= 0 : setTime > 0) || base::steadyTime() - setTime <= chamberGrace)
        return;
    neighbours::devices().shutDownChamber(number);
    shared().positionExts[channel].EV_ReleasedStep = 0; // it has to get to its set point anew
}

void enterProblem(int channel, int problemCode)
{
    if (shared().positions[channel].Stat != Problem && problemCode >= firstLoggedProblem) {
        base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                              .SysEventID = problemCode + problemEventOffset,
                              .Brd = boardNumberOf(channel),
                              .Chan = channel});
    }
    moveTo(channel, Problem);
}

void skipMeasurement(int channel)
{
    SetIsoRelay(channel, records::wordTrue);
    ChForceStepDLL(channel);
}

bool isAtAnalyzerStep(int channel)
{
    const records::VBchInfoType &status = shared().status[channel];
    return status.Flags1 == records::impedanceRecord || IsFRAStep(channel, status.Step);
}

void followAnalyzerStep(int channel, ChannelState state)
{
    const neighbours::Instruments &instruments = neighbours::instruments();
    if (instruments.MaxFRA() < 1) {
        shared().chambers[shared().positions[channel].EVchamber].ChamberState = SetPointDue;
        return skipMeasurement(channel);
    }
    // A board that was reset right after the step comes back to it.
    if (state != Reset
        && (state != EDA || instruments.isAtAnotherFRAStep(channel)
            || instruments.FRATestChanStat(channel) == notQueued)) {
        beginWaiting(channel, EDA);
        instruments.FRAAddToQueue(channel, platform::trim(currentStepRow(channel).Value));
    }
    base::frontEnd().UpdateMsGrd(channel);
    if (isOneOf(instruments.FRATestChanStat(channel), notOnMultiplexer, leftTheQueue)
        && !instruments.analyzerHasCell(channel)) {
        instruments.FRAClearQueue(channel);
        skipMeasurement(channel);
    }
}

void completeTest(int channel, int RF2)
{
    records::VBPositionData &position = shared().positions[channel];
    base::ReportSysEvent({.SysEventType = base::EventType::Operation,
                          .SysEventID = channelCompleteEvent,
                          .P1 = position.smtbat,
                          .P2 = position.RegimePos,
                          .P3 = int(position.Stat),
                          .Brd = boardNumberOf(channel),
                          .Chan = channel});
    setEndDealtWith(position, true);
    position.StSubFlag = 0;
    if (position.RegimePos == 0 && !hasWideBoards()) {
        neighbours::devices().ReleaseEVChamber(channel);
        position.EVchamber = 0;
    }
    if (position.RegimePos != 0 && !HandleRegimeStep(channel))
        enterProblem(channel, RF2);
    else if (position.RegimePos == 0 || !isOneOf(position.Stat, Start, Problem, Suspended, PowerFail))
        moveTo(channel, Completed);
}

bool takeTimeToChange(int channel)
{
    constexpr quint64 longestMs = 50; // the window waits, and the same tick loads boards for as long
    if (channel < pass->firstToChange)
        return false;
    const quint64 now = base::GetTickCount64ms();
    if (pass->changesEndMs == 0)
        pass->changesEndMs = now + longestMs;
    if (!pass->firstLeft && now >= pass->changesEndMs)
        pass->firstLeft = channel;
    return !pass->firstLeft;
}

// To change to another procedure takes a while, and hundreds of channels may call one at once. In the
// meantime nobody would look at the alarms, so they take turns. Returns whether the channel may change now.
bool takeTurnToChange(int channel)
{
    if (takeTimeToChange(channel))
        return true;
    if (shared().positions[channel].Stat == Available) // its board is back; no alarm stops what is free
        moveTo(channel, Active);
    return false;
}

// At the end of the one that is over. A regime's last line counts too.
bool hasNextProcedure(const records::VBPositionData &position)
{
    return position.SubLvl != 0
           || (position.RegimePos != 0 && !isEndDealtWith(position) && position.Stat != Completed);
}

void followEndOfProcedure(int channel, int RF2)
{
    const records::VBPositionData &position = shared().positions[channel];
    if (hasNextProcedure(position) && !takeTurnToChange(channel))
        return;
    if (position.SubLvl != 0)
        returnFromSubroutine(channel);
    else if (position.Stat == Available && position.RegimePos != 0 && isEndDealtWith(position))
        moveTo(channel,
               Problem); // its board was lost and is back, and the next line still waits for the resume
    else if (position.Stat == Completed || (position.RegimePos != 0 && isEndDealtWith(position)))
        return;
    else if (position.Stat == Available && isEndDealtWith(position))
        moveTo(channel, Completed); // its board was lost and is back, and the end was handled before
    else
        completeTest(channel, RF2);
}

// The first stop may have met the channel in a pulse that takes none, or in the check of its relays.
void stopIfNotDone(int channel)
{
    if (mustStand(channel) && !isStopPending(channel))
        stopChannel(channel, Until::NextStart);
}

void followIdle(int channel, ChannelState state)
{
    if (T5STFLAG(channel) != 0) // it is connecting, and will run
        stopIfNotDone(channel);
    // The test was stopped before its start, or the board has lost it and gets it back with the resume.
    const bool hasTest = shared().positions[channel].HdrPtr != 0;
    if (state == Suspended && (mustStand(channel) || hasTest))
        return;
    // The board was lost and is back, or another run of the program knew the channel's problem.
    if (isOneOf(state, Available, Problem) && mustStand(channel) && hasTest)
        return moveTo(channel, Suspended);
    if (neighbours::start().isResumeDue(channel)) // its board has been loaded, and is to start it
        return;
    if (isLineDue(shared().positions[channel])) // and the board may have lost the line before it
        return mustStand(channel) ? moveTo(channel, Suspended) : followEndOfProcedure(channel, 0);
    // The boards of system type 1 are idle for a moment whenever the PC moves a channel to another step.
    if (state == Active && base::settings().SystemType != 1)
        neighbours::watchdogs().AuditRaiseFalseDataCount(channel);
    else if (state == Active && base::hasActiveDataFile(channel))
        return;
    if (state >= Active && state <= Reset)
        moveTo(channel, Available);
}

// To follow the channel there, data points are fetched and the board is awaited. Neither is possible while
// the board gets its firmware, nor in a poll, where a laboratory's own library may have let the main timer
// run.
bool mustFollowLater(int channel, Mode mode)
{
    return (isPolling() || boardNumberOf(channel) == *shared().downloadBoard)
           && (isOneOf(mode, Mode::WaitingForChamber, Mode::NeedsPc, Mode::EndOfProcedure)
               || isLineDue(shared().positions[channel]));
}

// Behind an outage, the next procedure waits for a later look until the board has told all that it has
// stored, and so does a wait that may be over. The channel counts as active meanwhile, or no alarm would stop
// what is to follow. Returns whether it is left.
bool leaveWhileCatchingUp(int channel, ChannelState state, Mode mode, bool mayHaveGoneOn)
{
    const bool changesProcedure =
        (mode == Mode::NeedsPc && !isAtAnalyzerStep(channel))
        || (mode == Mode::EndOfProcedure && hasNextProcedure(shared().positions[channel]));
    const bool mustBeAsked = mayHaveGoneOn && isOneOf(mode, Mode::WaitingForChamber, Mode::NeedsPc);
    if (!(changesProcedure || mustBeAsked) || !tellIfCatchingUp(boardNumberOf(channel)))
        return false;
    stopIfNotDone(channel);
    if (state == Available && !mustStand(channel)) {
        pass->leftBehindOutage.insert(channel);
        moveTo(channel, Active);
    }
    return true;
}

bool awaitsProcedure(int channel, Mode mode)
{
    const records::VBPositionData &position = shared().positions[channel];
    const bool hasNext =
        isOneOf(mode, Mode::WaitingForChamber, Mode::NeedsPc)
        || (mode == Mode::EndOfProcedure && (position.SubLvl != 0 || position.RegimePos != 0));
    return hasNext && channelsWithoutProcedure().contains(channel);
}

// On most system types a data point takes the place of a status, so that a busy board needs more polls than
// it has channels. Returns since when a status counts.
qint64 hearOfWaitingChannels(int board)
{
    constexpr int caller = 4, mostPollsForEach = 4;
    const std::vector<int> channels = channelsOf(board);
    const bool answers = fetchDataPoints(channels.front());
    const qint64 sinceUs = timeOfLastReplyUs(board);
    const auto hasYetToTell = [=](int channel) {
        return isOneOf(modeOf(shared().status[channel]), Mode::WaitingForChamber, Mode::NeedsPc)
               && timeOfLastStatusUs(channel) <= sinceUs;
    };
    for (auto polls = mostPollsForEach * channels.size(); answers && polls > 0; --polls) {
        if (BoardLinkState(board) == 0 || std::ranges::none_of(channels, hasYetToTell))
            break;
        PollTester(qint16(board), 0, caller);
        pollDueBoards();
    }
    return sinceUs;
}

// For a channel that seems to wait behind an outage, or behind an order to go on. Its board may have moved
// on, and would be set back. The data points that tell of it may have got lost, so the board has to tell of
// the channel once more. With hundreds of channels that takes a while, and counts for all of them.
bool askWhetherStillIn(Mode mode, int channel)
{
    const int board = boardNumberOf(channel), step = shared().status[channel].Step;
    if (!pass->boardsAskedAtUs.contains(board)) {
        const qint64 askedAtUs = hearOfWaitingChannels(board); // in its polls another pass may begin
        pass->boardsAskedAtUs[board] = askedAtUs;
    }
    return timeOfLastStatusUs(channel) > pass->boardsAskedAtUs.at(board)
           && modeOf(shared().status[channel]) == mode && shared().status[channel].Step == step;
}

// Hundreds of channels may begin to wait at once, and a board rests when it gets the clocks of one. So each
// board takes one channel in each pass, and all rest together. A wide board has too many channels for that.
bool takeTurnToWait(int channel, ChannelState state)
{
    return state != Active || hasWideBoards()
           || pass->boardsWithNewWait.insert(boardNumberOf(channel)).second;
}

void follow(int channel, ChannelState state, Mode mode, int RF2)
{
    if (state == Starting && mustStand(channel)
        && isOneOf(mode, Mode::Idle, Mode::Suspended, Mode::Problem)) {
        stopIfNotDone(channel);
        return base::publishState(channel, Suspended);
    }
    const bool hasYetToBegin =
        state == Starting && !runs(mode) && neighbours::start().repeatLostStart(channel);
    if (mustStand(channel) && waitsBetweenProcedures(channel, state, mode)) {
        if (state != ShutDown)
            moveTo(channel, Suspended);
        return;
    }
    // A board that was out of reach may still tell of the end of the procedure before.
    if ((mustLoad(shared().positions[channel]) && isOneOf(mode, Mode::NeedsPc, Mode::EndOfProcedure))
        || mustFollowLater(channel, mode) || awaitsProcedure(channel, mode))
        return;
    // A test that has been put away would end or fail once more by its board's last answer.
    if (state == Reset && shared().positions[channel].HdrPtr == 0
        && isOneOf(mode, Mode::Problem, Mode::EndOfProcedure))
        return;
    const bool mayHaveGoneOn = state == Available || pass->leftBehindOutage.contains(channel)
                               || (!isOneOf(state, Waiting, EDA) && isToldToGoOn(channel));
    if (leaveWhileCatchingUp(channel, state, mode, mayHaveGoneOn)
        || (mayHaveGoneOn && isOneOf(mode, Mode::WaitingForChamber, Mode::NeedsPc)
            && !askWhetherStillIn(mode, channel)))
        return;
    pass->leftBehindOutage.erase(channel);
    switch (mode) {
    case Mode::Idle:
        return followIdle(channel, state);
    case Mode::WaitingForChamber: {
        if (mustStand(channel)) // what a wait writes at its beginning would undo the stop
            return stopIfNotDone(channel);
        const bool hasYetToWait = state != Waiting && !isAboutToJump(channel); // and is back from an outage
        if (hasYetToWait && takeTurnToWait(channel, state))
            beginWaiting(channel, Waiting);
        return;
    }
    case Mode::NeedsPc:
        if (isAtAnalyzerStep(channel))
            return followAnalyzerStep(channel, state);
        if (takeTurnToChange(channel))
            callSubroutine(channel);
        return;
    case Mode::Problem: {
        const bool isBehindReset = records::isBoardReset(RF2);
        if (hasYetToBegin && isBehindReset)
            return;
        if (state != Problem && !hasYetToBegin && !isBehindReset
            && base::arrays().channelInfo[channel].DigOUT != 0) // the board itself has stopped it
            switchOutputsOffForSafety(channel);
        shutDownOwnChamber(channel, true);
        return enterProblem(channel, RF2);
    }
    case Mode::Suspended: {
        const bool isConnecting = T5STFLAG(channel) != 0; // and will run
        if (isConnecting)
            stopIfNotDone(channel);
        if (isOneOf(state, ShutDown, Starting)
            || (isOneOf(state, Available, Reset)
                && shared().positions[channel].HdrPtr == 0)) // no test was stopped, or it has been put away
            return;
        shutDownOwnChamber(channel, false);
        moveTo(channel, Suspended);
        if (!isConnecting && !mustLoad(shared().positions[channel])) // or else the load would start it
            letRun(channel);                                         // the board keeps it standing
        return;
    }
    case Mode::EndOfProcedure:
        return followEndOfProcedure(channel, RF2);
    default:
        noteHasGoneOn(channel);
        endRelease(channel);
        stopIfNotDone(channel);
        if (state == ShutDown && isStopPending(channel)) // the status is older than the stop
            return;
        if (wasOrderedToRun(channel)) // its start may have got no answer, and its outputs be off
            RestoreSavedDigitalOutputs(channel);
        return moveTo(channel, Active);
    }
}

} // namespace

bool isEndDealtWith(const records::VBPositionData &position)
{
    return position.smtbat == 1;
}

void setEndDealtWith(records::VBPositionData &position, bool isDealtWith)
{
    position.smtbat = isDealtWith;
}

Unit &channelStateUnit()
{
    return pass;
}

void beginPassOverChannels()
{
    *pass = {.leftBehindOutage = std::move(pass->leftBehindOutage),
             .firstToChange = pass->firstLeft.value_or(0)};
}

void UpdateChannelState(int modeCode, int RF2, int channel)
{
    const ChannelState state = shared().positions[channel].Stat;
    if (state == Start && base::settings().Initialization_Screen == waitForConfirmation
        && !*shared().startPending)
        *shared().startPending = records::wordTrue;
    neighbours::instruments().followFRAChannel(channel);
    if (!isBeingSetUp(boardNumberOf(channel))) {
        stopStray(channel, Mode(modeCode));
        if (!isHeld(state))
            follow(channel, state, Mode(modeCode), RF2);
        if (isOneOf(shared().positions[channel].Stat, Active, Completed))
            neighbours::start().leaveArchive(channel);
    }
    base::frontEnd().SetActiveColors(channel, modeCode);
}

bool IsFRAStep(int channel, int step)
{
    const auto &rows = base::procRows(channel).text;
    return rows.has(step + 1) && platform::trim(rows[step + 1].SType) == u"FRA";
}

bool pollUntil(int channel, int caller, const std::function<bool(Mode)> &isWanted)
{
    const int board = boardNumberOf(channel);
    // A board tells of its channels in turn.
    const int maxPolls = std::max(minVerificationPolls, 2 * int(channelsOf(board).size()));
    for (int polls = 0; polls < maxPolls; ++polls) {
        PollTester(qint16(board), 0, qint16(caller));
        if (isWanted(modeOf(shared().status[channel])))
            return true;
        if (BoardLinkState(board) == 0) // down: each further poll would only hold up the other boards
            break;
        pollDueBoards();
    }
    return false;
}

} // namespace engine::link
