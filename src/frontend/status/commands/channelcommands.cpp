#include "frontend/status/commands/channelcommands.h"

#include "frontend/maintenance/users/rights.h"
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
constexpr int endOfProcedure = 128, forcedByOperator = 199;

QString testOn(int channel)
{
    return platform::trimmedText(state().positions[channel].DataFileName);
}

// One pass of a test through a step.
struct StepVisit {
    QString test;
    int step;
    std::array<qint16, 4> loops;

    bool operator==(const StepVisit &) const = default;
};

StepVisit presentStep(int channel)
{
    const records::VBchInfoType &status = state().status[channel];
    return {testOn(channel), status.Step, std::to_array(status.loopcount)};
}

void tellOfOtherTest(int channel)
{
    alert(QString("Channel  %1 has another test or none by now. The command was not carried out.")
              .arg(shownNumber(channel)));
}

QString resetQuestion(int channel)
{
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
    if (const int chamber = state().positions[channel].EVchamber; state().EVChamberStatus.has(chamber))
        state().EVChamberStatus[chamber].ChamberState = 0;
}

void forceOn(int channel)
{
    const records::VBchInfoType &status = state().status[channel];
    if (stateOf(channel) == EDA)
        return dll::LeaveFRAStep(channel);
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
    if (IsAllowed(Right::SuspendResumeReset, drivingChannel(channel)))
        suspendChannel(channel);
}

void resumeCommand(int channel)
{
    if (IsAllowed(Right::SuspendResumeReset, channel) && stateOf(channel) != SMBRefresh)
        ResumeChannel(channel);
}

void clearChannel(int channel)
{
    if (!IsAllowed(Right::ArchiveTests, channel))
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
    if (!clearedAny)
        alert("No channels can be cleared !!");
}

void stopAndReset(int channel)
{
    if (isOneOf(stateOf(channel), NotApplicable, NotUsed))
        return;
    if (stateOf(channel) == Blocked)
        return alert("Blocked channels can not be reset.");
    const QString test = testOn(channel);
    if (!IsAllowed(Right::SuspendResumeReset, channel))
        return;
    if (dll::MsgBoxWithBarcodeShowModal(platform::toAnsi(resetQuestion(channel)).constData(), "Confirm")
        != okResult)
        return;
    if (testOn(channel) != test)
        return tellOfOtherTest(channel);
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
        if (isOneOf(stateOf(channel), Blocked, NotUsed, NotApplicable) || !rights.IsAllowed(channel))
            continue;
        archive(channel);
        pollMeanwhile();
    }
    UpdateMsGrd(allChannels);
    dll::StorePosXX(allChannels);
}

void ForceStep::toNextStep(int channel)
{
    constexpr quint64 leastGapMs = 1000;
    const StepVisit asked = presentStep(channel);
    if (dll::T5STFLAG(channel) != 0 || !IsAllowed(Right::ForceStep, channel))
        return;
    if (presentStep(channel) != asked) // during the login
        return alert(QString("Channel  %1 has gone on to another step meanwhile. That was not forced.")
                         .arg(shownNumber(channel)));
    if (m_lastTick != 0 && platform::tick64() - m_lastTick < leastGapMs)
        return alert("Wait a second....  Force step not yet issued.");
    m_lastTick = platform::tick64();
    forceOn(channel);
}

void ForceStep::toChosenStep(int channel)
{
    const records::VBchInfoType &status = state().status[channel];
    const QString test = testOn(channel);
    const auto answer = platform::askText({}, "Enter the step you want to jump to. '0' will cancel",
                                          QString(" %1").arg(status.Step + 2));
    const int step = platform::roundTo<int>(leadingNumber(answer.value_or(""))).value_or(0);
    if (step < 1 || step >= endOfProcedure)
        return;
    if (testOn(channel) != test)
        return tellOfOtherTest(channel);
    dll::ChForceStepFromToDLL(channel, status.Step + 1, step, forcedByOperator, 0);
}

} // namespace frontend
