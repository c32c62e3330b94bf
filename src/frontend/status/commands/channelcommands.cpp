/*
 * Carries out what the operator orders for channels: suspend, archive, reset and force a step. The
 * work itself is done by the engine's DLL; the code here decides whether the order may go through.
 * A login or a question can stay open while the tests run on, so the commands that get an Aim call
 * requireUnchanged after it, just before they act. The commands for all channels have no Aim, and
 * look at the state of each channel in their loop.
 */
#include "frontend/status/commands/channelcommands.h"

#include "frontend/maintenance/users/rights.h"
#include "frontend/maintenance/users/session.h"
#include "frontend/startup/engine/channelcommands.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/channelcells.h"
#include "frontend/startup/values/leadingnumber.h"
#include "platform/messages.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "records/holdstest.h"
#include "records/positionflags.h"
#include "records/vocabulary.h"
#include "widgets/windows/busycursor.h"

#include <QApplication>

namespace frontend {
namespace {

using platform::isOneOf;
using enum records::ChannelState;

constexpr int resetPlace = 730;
constexpr int AnyUserID = 0;
constexpr int okResult = 1;
// The operator can choose steps 1 to 127. The 128 itself is the target that forceOn gives to leave
// a running waveform.
constexpr int endOfProcedure = 128, forcedByOperator = 199;

QString resetQuestion(int channel)
{
    // A test that is held in the state Completed or Start gets no warning, since the reset doesn't
    // cut it short.
    const bool endsTest =
        records::holdsTest(state().positions[channel]) && !isOneOf(stateOf(channel), Completed, Start);
    return QString("Channel  %1  Data will be placed in the Archive directory.").arg(shownNumber(channel))
           + (endsTest ? "\nIts test isn't completed, and ends." : "");
}

void archive(int channel)
{
    guarded(resetPlace, [&] { dll::ResetChan(channel); });
}

void releaseChamberStep(int channel)
{
    // A position whose chamber number isn't in the table changes nothing.
    if (const int chamber = state().positions[channel].EVchamber; state().EVChamberStatus.has(chamber))
        state().EVChamberStatus[chamber].ChamberState = 0;
}

// Picks the engine call that fits what the channel is doing. A channel in EDA leaves its step by a
// call of its own, and one with a running waveform needs a jump with both ends given: with Step at
// 4, it goes from step 5 to 128.
void forceOn(int channel)
{
    const records::VBchInfoType &status = state().status[channel];
    if (stateOf(channel) == EDA)
        return dll::LeaveFRAStep(channel);
    // A paused channel stays where it is, unless it is waiting for a chamber. This return comes
    // before the chamber is released, so a refused order leaves the chamber's state alone.
    const bool isHeld = status.RF2 == records::StopReason::Paused;
    if (isHeld
        && (stateOf(channel) != Waiting || records::modeOf(status) != records::Mode::WaitingForChamber))
        return;
    releaseChamberStep(channel);
    if (!isHeld && (state().positions[channel].Flags & records::waveformRunsFlag))
        dll::ChForceStepFromToDLL(channel, status.Step + 1, endOfProcedure, forcedByOperator, 0);
    else
        dll::ChForceStepDLL(channel);
}

} // namespace

void suspendCommand(int channel)
{
    // The right is that for the driving channel, while the suspend goes to the channel itself.
    if (IsAllowed(Right::SuspendResumeReset, drivingChannel(channel)))
        suspendForOperator(channel);
}

bool suspendScanned(int channel)
{
    // Noted before the rights are checked, since that check may open a login itself, and the two
    // couldn't be told apart afterwards.
    const bool othersLogIn = session().isAsking;
    RightsOfCommand rights(Right::SuspendResumeReset);
    if (rights.IsAllowed(drivingChannel(channel)))
        suspendChannel(channel);
    else if (rights.isCancelled() && othersLogIn)
        return false;
    else if (rights.isCancelled() && goesOn(drivingChannel(channel)))
        alert(QString("Channel %1 goes on. \"SUSPEND.CMD\" was scanned for it, but nobody has logged in.")
                  .arg(shownNumber(channel)));
    return true;
}

void clearChannel(const Aim &aim)
{
    const int channel = aim.channel;
    // The right comes first because it may ask for a login, during which the test can change.
    if (!IsAllowed(Right::ArchiveTests, channel) || !requireUnchanged(aim, Needed::SameTest))
        return;
    if (stateOf(channel) != Completed)
        alert(QString("Channel: %1 can not be cleared - not in complete state!").arg(shownNumber(channel)));
    else if (isOneOf(state().OperatorUserID, state().positions[channel].ID, AnyUserID))
        dll::ResetChan(channel);
    else
        alert(QString("Channel  %1 is assigned to another user").arg(shownNumber(channel)));
}

void clearAllCompleted()
{
    if (!confirmCommand("All Completed Channels will be Archived. "))
        return;
    RightsOfCommand rights(Right::ArchiveTests);
    bool clearedAny = false;
    for (int channel = 0; channel < channelCount(); ++channel) {
        // Twice, since the channel may have moved on during a login.
        if (stateOf(channel) != Completed || !rights.IsAllowed(channel) || stateOf(channel) != Completed)
            continue;
        archive(channel);
        state().positions[channel].SMRFlag = 0;
        clearedAny = true;
        pollMeanwhile();
    }
    // This also appears when there were completed channels but the right was refused for each of
    // them.
    if (!clearedAny)
        alert("No channels can be cleared !!");
}

void stopAndReset(const Aim &aim)
{
    const int channel = aim.channel;
    // Unused channels are passed over in silence, and blocked ones get a message, both before
    // anybody has to log in.
    if (isOneOf(stateOf(channel), NotApplicable, NotUsed))
        return;
    if (stateOf(channel) == Blocked)
        return alert("Blocked channels can not be reset.");
    if (!IsAllowed(Right::SuspendResumeReset, channel))
        return;
    if (dll::MsgBoxWithBarcodeShowModal(platform::toAnsi(resetQuestion(channel)).constData(), "Confirm")
        != okResult)
        return;
    // The question may have stood open for long, and by now the channel may hold another test than
    // the one it named.
    if (requireUnchanged(aim, Needed::SameTest))
        dll::ResetChan(channel);
}

void resetAllChannels()
{
    QApplication::beep();
    if (!confirmEndOfTests(
            "                    !! WARNING  !! \r\n          ALL CHANNELS WILL BE RESET !!\r\n"
            "            ALL DATA WILL BE ARCHIVED "))
        return;
    const widgets::BusyCursor busy;
    RightsOfCommand rights(Right::SuspendResumeReset);
    for (int channel = 0; channel < channelCount(); ++channel) {
        // The state is looked at before the right, so a channel that is skipped anyway can't cause
        // a login.
        if (isOneOf(stateOf(channel), Blocked, NotUsed, NotApplicable) || !rights.IsAllowed(channel))
            continue;
        archive(channel);
        pollMeanwhile();
    }
    UpdateMsGrd(allChannels);
    dll::StorePosXX(allChannels);
}

void ForceStep::toNextStep(const Aim &aim)
{
    constexpr quint64 leastGapMs = 1000;
    const int channel = aim.channel;
    // A nonzero T5STFLAG ends the command without a message and before the right is checked.
    if (dll::T5STFLAG(channel) != 0 || !IsAllowed(Right::ForceStep, channel)
        || !requireUnchanged(aim, Needed::SameStep))
        return;
    // Zero means that no step has been forced yet. After one at tick 5000, a try at 5600 is
    // refused and one at 6000 passes. A refused try doesn't start the second anew, and channels
    // share the gap.
    if (m_lastTick != 0 && platform::tick64() - m_lastTick < leastGapMs)
        return alert("Wait a second....  Force step not yet issued.");
    m_lastTick = platform::tick64();
    forceOn(channel);
}

void ForceStep::toChosenStep(const Aim &aim)
{
    const records::VBchInfoType &status = state().status[aim.channel];
    // Step counts from 0: at 4, step 5 is running and 6 is offered.
    const auto answer = platform::askText({}, "Enter the step you want to jump to. '0' will cancel",
                                          QString(" %1").arg(status.Step + 2));
    // A cancelled dialog is read like an empty answer, and a number that can't become an int
    // counts as 0, which the range check below turns away.
    const int step = platform::roundTo<int>(leadingNumber(answer.value_or(""))).value_or(0);
    if (step < 1 || step >= endOfProcedure)
        return;
    if (requireUnchanged(aim, Needed::SameProcedure))
        dll::ChForceStepFromToDLL(aim.channel, status.Step + 1, step, forcedByOperator, 0);
}

} // namespace frontend
