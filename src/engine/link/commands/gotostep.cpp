#include "engine/link/commands/gotostep.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/sections.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/supervision/handover/waitingsteps.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/time/clock.h"
#include "records/position.h"
#include "records/positionflags.h"

namespace engine::link {
namespace {

using base::shared;
using Four = std::array<quint8, 4>;

constexpr int gotoPlace = 560;
constexpr int cellBalanceStep = 40;
constexpr int olderNoChannel = 1000;
constexpr int forceStepCaller = 7; // of PollTester
constexpr int jumpOffset = 17, reportOffset = 25, guardedCodesOffset = 19, guardOffset = 22;
constexpr RequestOptions sentOnce{.inHaste = true};
constexpr float shortPause = 0.01f, usualPause = 0.1f, longPause = 0.2f;

int systemType()
{
    return base::settings().SystemType;
}

// Runs `command` unless the argument stands for no channel, or for one that must stand: the command could set
// it going.
void forChannel(qint32 argument, auto &&command)
{
    base::guarded(gotoPlace, [&, channel = int(quint16(argument))] {
        if (channel != records::noChannel && (channel != olderNoChannel || hasWideBoards())
            && !mustStand(channel)) {
            finishSetUp(boardNumberOf(channel));
            command(channel);
        }
    });
}

bool takesGuardedGoto(int channel)
{
    return systemType() == 0 && IsSecondGenBoard(channel);
}

Outcome sendPlainGoto(int channel, int offset, Four parameters, float pause,
                      const RequestOptions &options = {})
{
    MsgType message = channelRequest(channel, ChannelCommand::Goto);
    put<Four>(message, offset, parameters);
    const Outcome outcome = SendBoardMessage(message, options);
    pauseBoard(boardNumberOf(channel), pause);
    return outcome;
}

Outcome sendJump(int channel, const Jump &jump)
{
    const auto [from, to, reason, isFast] = jump;
    if (takesGuardedGoto(channel))
        return SendGuardedGoto(channel, GotoKind::FromTo, quint8(from), quint8(to), quint8(reason), isFast);
    return sendPlainGoto(channel, jumpOffset, {quint8(from), quint8(to), quint8(reason)},
                         isFast && isOneOf(systemType(), 0, 7) ? shortPause : usualPause);
}

// A board of the second generation sends another reply behind each data point, which would pass for the
// answer to the next request.
Outcome pollAndListen(int channel, const MsgType &poll)
{
    constexpr quint16 timeOutMs = 170, secondReplyUs = 10'000;
    const Outcome first = SendBoardMessage(poll, {.TimeOutMS = timeOutMs, .inHaste = true});
    if (first != Outcome::DataPoint || !IsSecondGenBoard(channel))
        return first;
    const Outcome second = SendBoardMessage(poll, {.DoubleDataTimeOutUS = secondReplyUs, .NoPing = true});
    return second == Outcome::NoSecondReply ? first : second;
}

// The channel's status as its board tells it now; nothing when that doesn't answer. Data points wait for the
// next poll.
std::optional<records::chInfoType> askForStatus(int channel)
{
    constexpr int mostPolls = 100; // a board tells of its channels in turn
    MsgType poll;
    BuildPollMessage(boardNumberOf(channel), poll);
    for (int polls = 0; polls < mostPolls; ++polls) {
        const Outcome outcome = pollAndListen(channel, poll);
        if (!wasAnswered(outcome))
            break;
        const records::chInfoType block = GetLastReplyBlock();
        if (outcome == Outcome::Status && block.Chan == shared().status[channel].Chan)
            return block;
    }
    return std::nullopt;
}

bool askWhetherLeft(int channel, int step, const records::VBchInfoType &before)
{
    const std::optional<records::chInfoType> now = askForStatus(channel);
    if (!now || now->Step + 1 != step)
        return now.has_value();
    // A loop may have led it back to the same step.
    return now->Step == before.Step
           && (qint64(now->step_time) < before.step_time
               || std::memcmp(&now->loopcount, &before.loopcount, sizeof before.loopcount) != 0);
}

// When only the answer was lost, the same command would end the next step too. A jump moves the channel from
// its one step alone.
void repeatAsJump(int channel, const Jump &jump, const records::VBchInfoType &before)
{
    const int mostJumps = systemType() == 0 ? 1 : 3; // on system type 0 each is repeated like any other
    for (int jumps = 0;
         jumps < mostJumps && !mustStand(channel) && !askWhetherLeft(channel, jump.from, before); ++jumps) {
        if (sendJump(channel, jump) != Outcome::TimeOut)
            break;
    }
}

void forceNextStep(int channel)
{
    waitForTurn(boardNumberOf(channel), Request::Command); // until then the status may be older than a start
    const records::VBchInfoType before = shared().status[channel];
    const Outcome outcome =
        takesGuardedGoto(channel)
            ? SendGuardedGoto(channel, GotoKind::NextStep, 0, 0, 0, false)
            : sendPlainGoto(channel, jumpOffset, {}, systemType() >= 4 ? longPause : usualPause, sentOnce);
    if (outcome == Outcome::TimeOut && (systemType() != 0 || base::debugSettings().ReTxCountSysTyp0 > 0))
        repeatAsJump(channel, {.from = before.Step + 1, .to = before.Step + 2}, before);
}

void jumpOnBoard(int channel, const Jump &jump)
{
    const records::VBchInfoType before = shared().status[channel];
    if (sendJump(channel, jump) == Outcome::TimeOut && systemType() != 0)
        repeatAsJump(channel, jump, before);
}

// A reset leaves the steps of the last test, and during an outage only the watchdog starts a cell.
bool canMoveOn(int channel)
{
    return shared().positions[channel].HdrPtr != 0 && !standsForPowerFailure(channel);
}

// Waits for the mode between the steps too, where pollUntil would poll nothing.
bool awaitMode(int channel, const std::function<bool(Mode)> &isWanted)
{
    if (!isPolling())
        return pollUntil(channel, forceStepCaller, isWanted);
    constexpr int mostFetches = 10;
    const auto hasCome = [&] { return isWanted(modeOf(shared().status[channel])); };
    for (int fetches = 0; fetches < mostFetches; ++fetches) {
        if (!fetchDuringSteps(channel) || hasCome())
            break;
    }
    return hasCome();
}

// The PC moves these boards on from what it knows of the channel. Stored readings would set its clocks and
// counters back. Tells the operator, and returns false, when no present ones come.
bool awaitPresentReadings(int channel)
{
    if (isPolling())
        return true;
    fetchDataPoints(channel); // the board may have told nothing yet
    if (!isOfThePast(channel)
        || pollUntil(channel, forceStepCaller, [&](Mode) { return !isOfThePast(channel); }))
        return true;
    base::ShowSafeMessage(
        QString("The board of channel %1 is still telling what happened while it was out of "
                "reach. Change the step when the channel's readings are of now.")
            .arg(base::shownNumber(channel)));
    return false;
}

// Tells the operator that the test stands, unless the step that was left was the last, and the test is over.
void tellThatItStands(int channel)
{
    if (!awaitMode(channel, [](Mode mode) { return mode == Mode::EndOfProcedure; }))
        base::ShowSafeMessage(QString("Channel %1 did not get its next step, and its test stands. "
                                      "Check its board, then resume the channel.")
                                  .arg(base::shownNumber(channel)));
}

void restartAtNextStep(int channel)
{
    // The stop would be repeated when a lost board is back, but not the start.
    if (!canMoveOn(channel) || shared().positions[channel].Stat == records::ChannelState::NoController
        || !awaitPresentReadings(channel))
        return;
    stopChannel(channel, Until::NextStart, Outputs::Stay);
    pauseBoard(boardNumberOf(channel), usualPause);
    // The new step goes on from the status in which the channel has stopped.
    awaitMode(channel, [](Mode mode) { return !runs(mode); });
    // A test at its end would record that once more, and the power may have failed meanwhile.
    if (modeOf(shared().status[channel]) == Mode::EndOfProcedure || !canMoveOn(channel))
        return;
    if (!neighbours::start().ForceChannelToStep(channel, shared().status[channel].Step + 1,
                                                neighbours::ForceMode::StepChange)) {
        switchOutputsOff(channel);
        return tellThatItStands(channel);
    }
    pauseBoard(boardNumberOf(channel), usualPause);
    if (canMoveOn(channel))
        ChStartDLL(channel);
}

// These boards can't jump. StoreType1Status does the rest once the channel has stopped.
void beginJumpOnPc(int channel, int to, quint8 reason)
{
    records::VBchInfoType &status = shared().status[channel];
    // The channel was just given a step, which may be the end of its test.
    if (modeOf(status) == Mode::Analyzer)
        pollUntil(channel, forceStepCaller, [](Mode mode) { return mode != Mode::Analyzer; });
    base::TSetSingleStepBuffer &jump = base::arrays().singleSteps[channel];
    // A channel with a problem would never tell of the stop, and by the jump's reason nobody could resume it.
    if (!awaitPresentReadings(channel) || jump.ToStep >= 0
        || isOneOf(modeOf(status), Mode::EndOfProcedure, Mode::Problem) || !canMoveOn(channel))
        return;
    status.RF2 = reason;
    ++status.Rec_Number;
    recordWithSections(channel, status);
    shared().positions[channel].LastGoodVoltage = status.voltage;
    shared().positions[channel].PendingEScode = reason;
    base::storePosition(channel); // the stop's own record may come in the next run of the program
    // The jump is noted before the stop: a status that comes meanwhile would take the record's number back.
    jump = {.ToStep = to - 1, .SetTime = platform::tick32()};
    stopChannel(channel, Until::NextStart, Outputs::Stay);
}

} // namespace

Outcome SendGuardedGoto(int channel, GotoKind kind, quint8 from, quint8 to, quint8 code, bool noWait)
{
    MsgType message = channelRequest(channel, ChannelCommand::Goto);
    put<GotoKind>(message, jumpOffset, kind);
    put<std::array<quint8, 3>>(message, guardedCodesOffset, {from, to, code});
    for (int offset = commandOffset; offset < guardOffset; ++offset)
        put<quint8>(message, offset + guardOffset - commandOffset,
                    quint8(~platform::bytesOf(message)[offset]));
    const Outcome outcome =
        SendBoardMessage(message, kind == GotoKind::NextStep ? sentOnce : RequestOptions{});
    if (!noWait || kind != GotoKind::FromTo)
        pauseBoard(boardNumberOf(channel), usualPause);
    return outcome;
}

void goToStep(int channelArgument, const Jump &jump)
{
    forChannel(channelArgument, [&](int channel) {
        if (jump.from == shared().status[channel].Step + 1)
            countRestOfWait(channel);
        if (systemType() == 1)
            beginJumpOnPc(channel, quint16(jump.to), quint8(jump.reason));
        else if (systemType() != 2)
            jumpOnBoard(channel, jump);
    });
}

void jumpFromPresentStep(int channel, Jump jump)
{
    if (const std::optional<records::chInfoType> now = askForStatus(channel))
        jump.from = now->Step + 1;
    goToStep(channel, jump);
}

extern "C" void ChForceStepDLL(qint32 channelArgument)
{
    forChannel(channelArgument, [](int channel) {
        if (neighbours::exec().leaveWaveform(channel, operatorForcedStep, behindWaveform))
            return;
        countRestOfWait(channel);
        const records::VBchInfoType &status = shared().status[channel];
        const Mode stoodIn = modeOf(status);
        if (neighbours::exec().activeStepType(channel) == cellBalanceStep
            && neighbours::devices().leadsBalancing(channel))
            neighbours::devices().ForceStopBalancing(channel);
        else if (isOneOf(systemType(), 1, 2))
            restartAtNextStep(channel);
        else
            forceNextStep(channel);
        // By the old status the PC would force the next step too, or send the board back to this one.
        if (isOneOf(stoodIn, Mode::NeedsPc, Mode::WaitingForChamber))
            pollUntil(channel, forceStepCaller,
                      [&, step = status.Step](Mode mode) { return mode != stoodIn || status.Step != step; });
    });
}

extern "C" void ChForceStepFromToDLL(qint32 channelArgument, qint32 from, qint32 to, qint32 reason,
                                     qint32 fast)
{
    forChannel(channelArgument, [&](int channel) {
        const bool playsWaveform = shared().positions[channel].Flags & records::waveformRunsFlag;
        if (!playsWaveform)
            goToStep(channel, {from, to, reason, quint16(fast) != 0});
        else if (from == shared().status[channel].Step + 1) // the board has levels in place of the steps
            neighbours::exec().leaveWaveform(channel, reason, to);
    });
}

void SendGotoStep(int channelArgument, int endCode)
{
    forChannel(channelArgument, [&](int channel) {
        if (takesGuardedGoto(channel))
            SendGuardedGoto(channel, GotoKind::Report, 0, 0, quint8(endCode), false);
        else if (!isOneOf(systemType(), 1, 2))
            sendPlainGoto(channel, reportOffset, {0, 0, quint8(endCode), 1}, usualPause);
    });
}

} // namespace engine::link
