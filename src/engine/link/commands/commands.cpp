/*
 * Starts, stops, terminates and resets what runs on the channel boards, and sends the smaller
 * commands for maintenance, relays and pulses. A command is built as a request, gets its
 * parameters at fixed offsets and goes out through SendBoardMessage, while stops go through
 * sendStop or sendBareStop. Starts and stops are tied together by the wishes to stand:
 * keepStanding records one, and startChannel refuses a channel that must stand. A start also gives
 * way to the hold that HoldStarts sets.
 */
#include "engine/link/commands/commands.h"

#include "boards/naming.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/polling/multilevelpulse.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/handover/waitingsteps.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/position.h"

namespace engine::link {
namespace {

using records::ChannelState;

// Handed to guarded and reportFailure to tell where a failure arose. Related functions share a
// place, as all the ordinary stops do with StopPlace.
enum Place {
    StartPlace = 470,
    StopPlace = 480,
    MaintRestPlace = 490,
    MaintGoPlace = 500,
    SafetyStopPlace = 510,
    TerminatePlace = 520,
    RelayDefaultPlace = 530,
    IsoRelayPlace = 540,
    ResetPlace = 550,
    CheckMsgPlace = 920,
};
enum SuspendSource { OrdinaryStop = 1, SafetyStop = 2 };

constexpr int safetyStopEvent = 138;
constexpr float highCurrentAmperes = 15;
constexpr quint8 relayCheck = 'X'; // the first of a start's flags

struct Parameter {
    int offset;
    quint8 value;
};

Outcome send(int channel, ChannelCommand command, std::initializer_list<Parameter> parameters = {})
{
    // The request is complete before the parameters are written over it, one byte each, so a
    // parameter replaces what channelRequest put at that offset.
    MsgType message = channelRequest(channel, command);
    for (const auto &[offset, value] : parameters)
        put<quint8>(message, offset, value);
    return SendBoardMessage(message);
}

// Only the low 16 of the 32 bits of an export's argument count.
quint16 wordOf(qint32 argument)
{
    // 65536 becomes 0 and -1 becomes 65535, so a flag argument with nothing but high bits set
    // counts as unset.
    return quint16(argument);
}

bool isHeldByController(int channel)
{
    // The comparison is by character code. The 'X' that startChannel enters is above '0', so a
    // channel counts as held as soon as its start is answered.
    return isHighPowerSystem() && base::arrays().auxBlocks[channel].AsSettings.STFLAG > '0';
}

bool cannotBeStopped(int channel)
{
    // Two cases: the controller holds the channel, or a pulse board of system type 0 is busy with
    // a multi-level pulse. stopChannel then sends no stop, but still keeps the wish to stand.
    return isHeldByController(channel)
           || (base::settings().SystemType == 0 && isPulseBoard(boardOf(channel))
               && multiLevelPulseOf(channel).Status != MultiLevelPulse::None);
}

// A measurement would take the standing channel for its end, so that gets its stop behind the analyzer's.
bool takesBareStop(int channel)
{
    // The stop sent ahead is for channels that an ordinary stop would reach too, hence the same
    // cannotBeStopped test as in stopChannel. Boards that are still being set up are left out.
    const int board = boardNumberOf(channel);
    return (mayDriveItsCell(channel) || base::stateOf(channel) == ChannelState::Starting)
           && goesOnUnlessStopped(channel) && !cannotBeStopped(channel)
           && !neighbours::instruments().analyzerHasCell(channel) && !hearsOnlyItsSetUp(board)
           && !awaitsSetUp(board);
}

void raiseSuspendEvent(int channel, SuspendSource source)
{
    const records::VBchInfoType &status = base::shared().status[channel];
    neighbours::exec().TestSuspendEvent(channel, status.Step, status.test_time, source);
}

// A measurement ends by itself when the board tells that the channel stands. A board that is out of reach
// can't tell.
void takeFromAnalyzer(int channel)
{
    // Guarded on its own, so that trouble with the analyzer doesn't keep the caller from sending
    // its stop.
    base::guarded(StopPlace, [&] { // the stop itself has yet to follow
        if (neighbours::instruments().analyzerHasCell(channel))
            neighbours::instruments().stopFRA(channel);
    });
}

bool pollUntil(int board, Outcome wanted)
{
    // If every poll runs into its time-out, the polls alone take 101 * 170 ms, about 17 seconds,
    // before the caller gets false.
    constexpr int attempts = 101;
    constexpr quint16 timeOutMs = 170;
    MsgType poll;
    BuildPollMessage(board, poll);
    for (int attempt = 0; attempt < attempts; ++attempt) {
        if (SendBoardMessage(poll, {.TimeOutMS = timeOutMs}) == wanted)
            return true;
        // Keeps the other boards served while this one is waited for.
        pollDueBoards();
    }
    return false;
}

// Whether another channel is meant, on system types 4 and 5. Boards that are down don't count, or they would
// keep all others from starting until they are back.
bool isAnother(int channel, const auto &isMeant)
{
    // On other system types the loop ends before its first turn, so the answer is false and no
    // channel has to wait for another.
    for (int other = 0; isHighPowerSystem() && other < base::channelCount(); ++other) {
        if (other != channel && base::stateOf(other) != ChannelState::Blocked && isMeant(other)
            && BoardLinkState(boardNumberOf(other)) != 0)
            return true;
    }
    return false;
}

// The contactors close before a current flows. Returns false when the channel is stopped meanwhile.
bool waitForContactors(int channel)
{
    constexpr double closingSeconds = 0.1;
    // Taken before the wait and compared after it: other work can run meanwhile, and a wish to
    // stand that comes in then must win over the start.
    const int wishes = standstillWishes(channel);
    restBoard(boardNumberOf(channel), closingSeconds);
    waitForTurn(boardNumberOf(channel), Request::Command);
    return standstillWishes(channel) == wishes;
}

// The boards of system type 1 are through with a step that switches outputs before they tell of it.
void switchOutputsOfGivenStep(int channel)
{
    const formats::StepParamStr step = currentStepRow(channel);
    if (base::settings().SystemType == 1 && platform::trim(step.SType) == u"I/O Out")
        switchOutputsInStep(channel, platform::trim(step.Value));
}

quint8 rangeCode(int range)
{
    // Puts 4 - range into both halves of the byte: range 1 gives 0x33, 2 gives 0x22, 3 gives 0x11
    // and 4 gives 0. A range outside 1 to 4 gives 0 as well, the same as range 4.
    return range >= 1 && range <= 4 ? quint8((4 - range) * 0x11) : 0;
}

// A stop of a partner program's output doesn't count for its next one, which is watched anew.
void followRemoteOutput(const MsgType &message)
{
    // The message names a board, so its channels are tried one by one; those not in remote
    // maintenance keep their pending stop and their wish to stand.
    for (const int channel : channelsOf(addresseeOf(message).number)) {
        if (base::stateOf(channel) == ChannelState::RemoteMaintenance
            && isCommandTo(channel, ChannelCommand::Maintenance, message)) {
            concludePendingStop(channel);
            letRun(channel);
        }
    }
}

} // namespace

extern "C" quint16 CheckMsg(const MsgType *message, const quint16 *timeOutMs, qint32 noPing)
{
    return quint16(base::guarded(CheckMsgPlace, Outcome::TransmitFailed, [&] {
        // Comes before the sending, so that the old stop is concluded by the time the new output
        // begins.
        followRemoteOutput(base::required(message));
        return SendBoardMessage(*message,
                                {.TimeOutMS = base::required(timeOutMs), .NoPing = quint16(noPing) != 0});
    }));
}

bool startChannel(int channel)
{
    // Tested before the outputs are touched, so a refused start leaves them as they were. Nothing
    // is reported; the caller just gets false.
    if (base::arrays().startsAreHeld || mustStand(channel))
        return false;
    const bool closesContactors = RestoreSavedDigitalOutputs(channel);
    // The wait lets a stop in between. The contactors closed for this start are then opened again,
    // since no current is going to follow.
    if (closesContactors && !waitForContactors(channel)) {
        switchOutputsOff(channel);
        return false;
    }
    // A stop still pending belongs to what ran before and mustn't hit the new run. It is dropped
    // only after the wait, when the start is sure to be sent.
    cancelPendingStop(channel);
    neighbours::devices().forgetSleepingPack(channel);
    // A channel whose status already shows it running isn't noted as started anew.
    if (!runs(modeOf(base::shared().status[channel])))
        noteStart(channel);
    if (wasAnswered(send(channel, ChannelCommand::Start))) {
        if (isHighPowerSystem()) // or the channel would seem to stand until its board tells of it
            base::arrays().auxBlocks[channel].AsSettings.STFLAG = relayCheck;
        switchOutputsOfGivenStep(channel);
        return true;
    }
    // Undoes what this start did. If it closed no contactors, the outputs stay as they are.
    if (closesContactors)
        switchOutputsOff(channel);
    const QString sentence =
        boards::boardWithAddress(boardNumberOf(channel))
        + QString(" did not answer the start of channel %1. Check the board's connection.")
              .arg(base::shownNumber(channel));
    base::reportFailure(StartPlace, sentence, channel);
    base::ShowSafeMessage(sentence);
    return false;
}

// Returns true once the stop has been handed to sendStop, which doesn't mean that the board has
// confirmed it. With Until::NextStart no wish is kept and no suspend event is raised, so the
// channel may be started again at once.
bool stopChannel(int channel, Until until, Outputs outputs) noexcept
{
    bool isStopped = false;
    base::guarded(StopPlace, [&] {
        // Asked before the analyzer is told to stop, so the answer is for the channel as it was on
        // entry.
        const bool takesStop = !cannotBeStopped(channel);
        takeFromAnalyzer(channel);
        if (takesStop) {
            sendStop(channel, StopKind::Stop);
            isStopped = true;
            if (outputs == Outputs::Off)
                switchOutputsOff(channel);
        }
        // Applies also when no stop was sent: a channel that can't be stopped now is still marked
        // to stand.
        if (until != Until::NextStart) {
            keepStanding(channel, until == Until::OperatorResumes ? WishOf::Operator : WishOf::Engine);
            raiseSuspendEvent(channel, OrdinaryStop);
        }
    });
    return isStopped;
}

void suspendTest(int channel, Until until) noexcept
{
    // A measurement is suspended through the instruments, which own the step; anything else gets
    // the ordinary stop.
    base::guarded(StopPlace, [&] {
        if (base::stateOf(channel) == ChannelState::EDA)
            neighbours::instruments().SuspendFRAStep(channel);
        else
            stopChannel(channel, until);
    });
}

bool suspendWhatGoesOn(int channel) noexcept
{
    return base::guarded(StopPlace, false, [&] {
        // Read before anything is suspended, because the result tells whether the channel was
        // going on at the time of the call. A channel that neither goes on nor must stand is left
        // alone and gives false.
        const bool isMeasured = base::stateOf(channel) == ChannelState::EDA;
        const bool goesOn = isMeasured ? !mustStand(channel) : goesOnUnlessStopped(channel);
        if (goesOn || isMeasured) // the state outlasts a measurement that stands or is over
            suspendTest(channel);
        else if (mustStand(channel)) // now for this cause as well
            keepStanding(channel);
        return goesOn;
    });
}

void stopAhead(std::span<const int> channels) noexcept
{
    for (const int channel : channels) {
        // Guarded inside the loop, so that a failure on one channel doesn't cost the others their
        // early stop.
        base::guarded(StopPlace, [&] {
            if (takesBareStop(channel))
                sendBareStop(channel);
        });
    }
}

void terminateTest(int channel, Afterwards state, Outputs outputs) noexcept
{
    base::guarded(TerminatePlace, [&] {
        // Terminate goes out even to a channel that cannotBeStopped, for which the call below
        // sends no stop. Until::NextStart there keeps an ended test from being marked as
        // suspended.
        sendStop(channel, StopKind::Terminate);
        stopChannel(channel, Until::NextStart, outputs);
        if (state == Afterwards::Available)
            base::publishState(channel, ChannelState::Available);
        else
            base::frontEnd().UpdateMsGrd(channel);
    });
}

bool hasBeenStopped(int channel)
{
    // A wish to stand alone isn't enough: while the channel can't be stopped, it counts as stopped
    // only if a stop is pending for it.
    return mustStand(channel) && (isStopPending(channel) || !cannotBeStopped(channel));
}

bool wasStoppedSince(int channel)
{
    return isOfThePast(channel) && hasBeenStopped(channel);
}

extern "C" void HoldStarts(qint16 held)
{
    // The flag bars startChannel and ChMaint_GO. Channels that already run aren't touched, and
    // neither is SendMaintRest.
    base::guarded(StartPlace, [&] { base::arrays().startsAreHeld = held; });
}

extern "C" quint8 GoesOnUnlessStopped(qint32 channel)
{
    return base::guarded(StopPlace, false, [&] { return goesOnUnlessStopped(wordOf(channel)); });
}

extern "C" void ChStartDLL(qint32 channel)
{
    base::guarded(StartPlace, [&] { startChannel(wordOf(channel)); });
}

extern "C" void ChStopDLL(qint32 channel, qint32 userEvent, qint32 keepOutputs)
{
    stopChannel(wordOf(channel), wordOf(userEvent) ? Until::OperatorResumes : Until::NextStart,
                wordOf(keepOutputs) ? Outputs::Stay : Outputs::Off);
}

extern "C" void StopAhead(const qint32 *channels, qint32 count)
{
    base::guarded(StopPlace, [&] {
        // With a count of 0 or less the pointer isn't looked at and nothing is sent.
        if (const int *first = count > 0 ? &base::required(channels) : nullptr)
            stopAhead(inTurnsOfBoards({first, first + count}));
    });
}

extern "C" void SafetyChStopDLL(qint32 channelArgument, qint32 safetyCode)
{
    // Unlike stopChannel, this doesn't ask cannotBeStopped: the stop is sent whatever the
    // controller or a pulse is doing. The wish to stand is kept as well, so a later startChannel
    // is refused until the wish is lifted.
    base::guarded(SafetyStopPlace, [&, channel = wordOf(channelArgument)] {
        takeFromAnalyzer(channel);
        sendStop(channel, StopKind::SafetyStop);
        base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                              .SysEventID = safetyStopEvent,
                              .P1 = safetyCode,
                              .Brd = boardNumberOf(channel),
                              .Chan = channel});
        switchOutputsOffForSafety(channel);
        keepStanding(channel);
        raiseSuspendEvent(channel, SafetyStop);
    });
}

void stopForSafety(int channel, ProblemBit reason)
{
    // The new reason is added to those already noted, and the sum is what gets reported: with 1
    // noted before and a reason of 4, the safety code is 5.
    SafetyChStopDLL(channel, qint32(base::arrays().safety[channel].ProblemBM |= reason));
}

extern "C" void ChTerminateDLL(qint32 channel, qint32 complete, qint32 keepOutputs)
{
    terminateTest(wordOf(channel), wordOf(complete) ? Afterwards::Available : Afterwards::Unchanged,
                  wordOf(keepOutputs) ? Outputs::Stay : Outputs::Off);
}

void SendMaintRest(int channel)
{
    base::guarded(MaintRestPlace, [&] {
        cancelPendingStop(channel);
        send(channel, ChannelCommand::Maintenance);
    });
}

extern "C" void ChMaint_GO(qint32 channel, qint32 range, qint32 charge, qint32 mode, qint32 setPoint)
{
    constexpr quint16 firstUnusedMode = 65533;
    constexpr int discharging = 16;
    base::guarded(MaintGoPlace, [&] {
        // Negative arguments arrive here as large words: -1 to -3 become 65535 to 65533 and are
        // refused.
        if (wordOf(mode) >= firstUnusedMode || base::arrays().startsAreHeld)
            return;
        cancelPendingStop(wordOf(channel));
        MsgType message = channelRequest(wordOf(channel), ChannelCommand::Maintenance);
        // The mode is counted from 1 in the message, and 16 is added for discharging: mode 2 goes
        // out as 3 when charging and as 19 when discharging.
        put<quint8>(message, 17, quint8(wordOf(mode) + 1 + (wordOf(charge) ? 0 : discharging)));
        put<quint16>(message, 18, wordOf(setPoint));
        put<quint8>(message, 48, rangeCode(wordOf(range)));
        SendBoardMessage(message);
    });
}

void SendChannelCommand120(int channel, quint8 value)
{
    // Three cases: boards that aren't wide get the value, the wide ones of system type 3 get the
    // bare command, and other wide ones get nothing.
    if (!hasWideBoards())
        send(channel, ChannelCommand::PrepareDownload, {{17, value}});
    else if (base::settings().SystemType == 3)
        send(channel, ChannelCommand::PrepareDownload);
}

void SendRelayDefault(int channel)
{
    base::guarded(RelayDefaultPlace, [&] {
        if (!hasWideBoards())
            send(channel, ChannelCommand::Relay, {{18, 2}});
    });
}

bool SendRelayCommand(int channel, quint8 value)
{
    const records::TVBChParm &parameters = base::shared().chParms[channel];
    // One direction above 15 A is enough, but exactly 15 A isn't. A channel without the relay is
    // sent nothing and gives true, so callers needn't ask first.
    const bool hasRelay =
        !hasWideBoards()
        && (parameters.chg.Imax > highCurrentAmperes || parameters.dis.Imax > highCurrentAmperes);
    return !hasRelay || wasAnswered(send(channel, ChannelCommand::Relay, {{17, value}}));
}

bool switchIsoRelay(int channel, bool connect)
{
    // The relay command takes 2 to connect and 1 to disconnect.
    return SendRelayCommand(channel, connect ? 2 : 1);
}

extern "C" void SetIsoRelay(qint32 channel, qint32 connect)
{
    base::guarded(IsoRelayPlace, [&] { switchIsoRelay(wordOf(channel), wordOf(connect)); });
}

Outcome TogglePicComm(int channel)
{
    // Systems without this link get the outcome of a failed transmission, though nothing was sent.
    if (hasWideBoards() || base::settings().SystemType == 4)
        return Outcome::TransmitFailed;
    return send(channel, ChannelCommand::ToggleProcessorLink, {{17, 'A'}});
}

bool SetActivePulse(int channel, int step, int kind, quint32 highLevel, quint32 lowLevel)
{
    constexpr int currentLevels = 1, powerLevels = 3;
    // True here means that there was nothing to do: other system types and other kinds of pulse
    // need no message.
    if (base::settings().SystemType != 0 || (kind != currentLevels && kind != powerLevels))
        return true;
    MsgType message = channelRequest(channel, ChannelCommand::Relay);
    put<quint8>(message, 18, kind == currentLevels ? 4 : 3);
    put<quint8>(message, 19, quint8(step));
    // The two layouts differ in width: current levels are 16-bit words and fill bytes 20 to 23,
    // power levels are 32-bit and fill bytes 20 to 27. The code at offset 18 tells the board which
    // one follows.
    if (kind == currentLevels)
        put<std::array<quint16, 2>>(message, 20, {quint16(highLevel), quint16(lowLevel)});
    else
        put<std::array<quint32, 2>>(message, 20, {highLevel, lowLevel});
    return wasAnswered(SendBoardMessage(message));
}

extern "C" quint16 ResetBoard(qint32 board)
{
    return base::guarded(ResetPlace, quint16(Outcome::TransmitFailed), [&] {
        const records::TSystemRecord &system = base::settings();
        // Boards are numbered from 0 across the four kinds. With 4, 2, 1 and 0 of them the sum is
        // 7, so 0 to 6 can be reset; for a higher number nothing is sent and the 7 itself is
        // returned.
        const int resettable = system.Channel_Controller_Boards + system.Auxiliary_Input_Boards
                               + system.Smart_Battery_Boards + system.SMB2_Boards;
        if (wordOf(board) >= resettable)
            return quint16(resettable);
        return quint16(SendBoardMessage(boardRequest(wordOf(board), resetCommand)));
    });
}

void ResetAndReloadBoard(int board)
{
    // The steps depend on each other: the reset makes the board ask for firmware, the download
    // answers that, and finishSetUp needs the loaded board. ResetBoard's own outcome isn't looked
    // at, since the polls that follow show whether the reset took effect.
    ResetBoard(board);
    // A running board would take the blocks of its firmware for forced steps.
    if (!pollUntil(board, Outcome::WantsFirmware)) {
        return base::reportFailure(
            ResetPlace,
            QString("Board %1 did not ask for its firmware after a reset; none was sent.").arg(board + 1));
    }
    DownloadFirmwareFiles(board);
    finishSetUp(board);
    // Waits for the board to report its status again; if it doesn't, the function returns all the
    // same.
    pollUntil(board, Outcome::Status);
}

// The front end calls it, but no board needs anything done at that point.
extern "C" void ResetR950onStart() {}

bool isAnotherConnecting(int channel)
{
    // Blocked channels and those on boards that are down are passed over by isAnother, even if
    // their flag still says held.
    return isAnother(channel, isHeldByController);
}

// A running test that waits for its data file holds up no other.
bool isAnotherBeingStarted(int channel)
{
    return isAnotherConnecting(channel) || isAnother(channel, [](int other) {
               const records::VBPositionData &position = base::shared().positions[other];
               // With HdrPtr at 0 a Starting channel counts at once; otherwise it counts only when
               // its data file is active.
               return position.Stat == ChannelState::Starting
                      && (position.HdrPtr == 0 || base::hasActiveDataFile(other));
           });
}

bool FindOtherActiveChannel(int channel)
{
    // True means that no other channel is connecting, being started or in the state Start. Outside
    // system types 4 and 5 it is true whatever the others do, because isAnother finds none there.
    return !isAnotherBeingStarted(channel)
           && !isAnother(channel, [](int other) { return base::stateOf(other) == ChannelState::Start; });
}

} // namespace engine::link
