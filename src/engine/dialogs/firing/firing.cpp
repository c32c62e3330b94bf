/*
 * Takes one channel through a start with firing, from setting the supply to storing the measured
 * pulse. start() prepares supply and controller, and only when the controller has accepted the
 * setup does mayStartTest() turn true. From then on a timer polls the controller, and
 * followController() compares its status with the channel's state to arm, to follow the pulse or
 * to call the firing off. Changes of state go through enter(), which tells the window, except in
 * begin() and abort(), which set the state directly. The order of FireState matters, as states are
 * compared with < and >=.
 */
#include "engine/dialogs/firing/firing.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/dialogs/firing/pulserecord.h"
#include "engine/link/commands/standstill.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"

namespace engine::dialogs::firing {
namespace {

using namespace std::chrono_literals;
using base::stateOf;

constexpr auto tickPeriod = 500ms;
// A tick at 985 ms already ends a pulse of 1000 ms, which would otherwise seem to go on for
// another tick.
constexpr int pulseEndLeadMs = 20;
constexpr char notStartedText[] = "its test did not start";

bool isStartingOrRunning(int channel)
{
    using enum records::ChannelState;
    return platform::isOneOf(stateOf(channel), Start, Starting, Active, Waiting, EDA);
}

bool hasNoTestToRun(int channel)
{
    using enum records::ChannelState;
    return platform::isOneOf(stateOf(channel), Available, Selected, Completed, Problem, Reset);
}

// A power failure or a board out of reach only interrupts it. A stop shows in the state once the board has
// told of it.
bool hasStopped(int channel)
{
    using enum records::ChannelState;
    return stateOf(channel) == Suspended || hasNoTestToRun(channel)
           || (stateOf(channel) == Active && link::mustStand(channel));
}

Result<float> numberIn(QString text)
{
    const std::optional<double> number = platform::parseFloat(text.replace(u',', u'.'));
    // The test is made on the float, as 1e39 is a finite double but too large for a float.
    if (!number || !std::isfinite(float(*number)))
        return failure("Not a number");
    return float(*number);
}

} // namespace

Result<float> firingVoltage(const SupplyKind &supply, const QString &text)
{
    return numberIn(text).and_then([&](float volts) -> Result<float> {
        if (volts >= supply.fullScale.volts)
            return failure(
                QString("The firing voltage must be smaller than %1 Volts.").arg(supply.fullScale.volts));
        if (volts <= 0 || volts < supply.leastVolts)
            return failure(
                QString("The firing voltage must be larger than %1 Volts.").arg(supply.leastVolts));
        return volts;
    });
}

Result<float> firingThreshold(const SupplyKind &supply, const QString &text)
{
    return numberIn(text).and_then([&](float amps) -> Result<float> {
        // The scale itself is allowed: it becomes the full 1023 counts of the threshold word.
        if (amps > supply.thresholdScale)
            return failure(
                QString("The threshold current must be smaller than %1 Amps.").arg(supply.thresholdScale));
        if (amps <= 0)
            return failure("The firing current must be larger than 0 Amps.");
        return amps;
    });
}

Firing::Firing()
{
    m_timer.callOnTimeout([this] { tick(); });
}

void Firing::begin(int channel)
{
    TestChan = channel;
    m_state = Idle;
    m_mayStartTest = m_wasRequested = false;
    m_result.reset();
    // Besides stopping the controller, this shows whether it answers, which the window checks
    // before it lets a firing start.
    rig.controller.SendPICStop();
    m_timer.start(base::paced(tickPeriod));
}

void Firing::start(const SupplyKind &supply, float volts, float threshold, int durationMs)
{
    // The offset is in 0.1 ms: 50 turns 1000 ms into 1005 ms. A negative offset larger than the
    // duration ends at 0.
    const double corrected = durationMs + rig.settings.calibration[supply.index()].T.offset / 10;
    m_pulse = {&supply, threshold, std::max<qint64>(platform::roundTo(corrected).value_or(0), 0)};
    enter(SettingSupply);
    rig.supplies.InitPowerSupply(supply, [this, volts](bool answered) {
        if (!answered)
            return giveUp("Could not initialize communication with firing power supply.");
        rig.supplies.SetPowerSupply({volts, m_pulse.supply->fullScale.amps});
        setUpController();
    });
}

void Firing::startWithoutSupply(const Pulse &pulse)
{
    // Taken as it is: the time offset of the calibration is not added here.
    m_pulse = pulse;
    enter(SettingSupply);
    setUpController();
}

void Firing::startWithoutFiring()
{
    m_mayStartTest = true;
    // No pulse will come, so nothing is left to poll for; the next begin() starts the timer again.
    m_timer.stop();
}

void Firing::setUpController()
{
    rig.controller.SendPICSetup(m_pulse);
    rig.sequence.then([this] {
        if (!rig.controller.wasAnswered())
            return giveUp(noControllerText);
        // Setting up takes time, in which the channel may have been started from elsewhere; the
        // pulse must not go into that test.
        if (isStartingOrRunning(TestChan))
            return callOff("another test was started on it meanwhile");
        m_mayStartTest = true;
        enter(WaitingToStart);
    });
}

void Firing::giveUp(const QString &sentence)
{
    rig.supplies.withdrawOutput();
    // Back to Idle with the timer still running, so the operator can try again in the same window,
    // unlike after callOff().
    enter(Idle);
    base::ShowSafeMessage(sentence);
}

void Firing::startEnded(bool wasRequested)
{
    m_wasRequested = wasRequested;
    // From Armed on, followController() decides instead, since the pulse may already have begun.
    if (m_state < Armed && (!wasRequested || hasNoTestToRun(TestChan)))
        callOff(notStartedText);
}

void Firing::callOff(const QString &reason)
{
    abort();
    base::ShowSafeMessage(
        QString("Channel %1 was not fired: %2.").arg(base::shownNumber(TestChan)).arg(reason));
    if (calledOff)
        calledOff();
}

void Firing::abort()
{
    // Chosen before the state is reset below, or there would never be a warning.
    const char *danger = m_state == Armed              ? "It may still be armed."
                         : m_state == FiringInProgress ? "The pulse may go on."
                                                       : nullptr;
    m_timer.stop();
    m_mayStartTest = false;
    m_state = Idle;
    rig.halt();
    rig.sequence.then([this, danger] {
        if (danger && !rig.controller.wasAnswered())
            base::ShowSafeMessage(QString(noControllerText) + ". " + danger);
    });
}

double Firing::pulseProgress() const
{
    // The least duration of 1 ms avoids a division by zero, and the upper limit holds once the
    // time has run out: 250 of 1000 ms gives 0.25, 1200 ms gives 1.
    return std::min(double(FireT0.elapsed()) / double(std::max<qint64>(m_pulse.durationMs, 1)), 1.0);
}

void Firing::tick()
{
    if (m_state == FiringInProgress) {
        // The end is judged by the clock alone, without a poll. Entering the same state again
        // still calls changed, which moves the progress on.
        enter(m_pulse.durationMs < FireT0.elapsed() + pulseEndLeadMs ? FiringComplete : FiringInProgress);
    } else if (m_state == WaitingToStart && m_wasRequested && hasNoTestToRun(TestChan)) {
        // Needs no controller, so it is tested ahead of the polling and works while the sequence
        // is busy.
        callOff(notStartedText);
    } else if (rig.sequence.isIdle()) {
        // Polling only on an idle sequence keeps requests from piling up behind a slow or silent
        // controller. It goes on after FiringComplete until the window closes, because the reading
        // may come later than the end by the clock.
        rig.controller.PollPIC();
        rig.sequence.then([this] { followController(); });
    }
}

void Firing::followController()
{
    // 0 matches none of the codes below, so a lost reply neither starts nor ends a pulse.
    const quint8 status = rig.controller.wasAnswered() ? rig.controller.reply().fire_stat : 0;
    const bool isActive = stateOf(TestChan) == records::ChannelState::Active;
    FireState next = m_state;
    if (m_state == Armed && status == ControllerReply::PulseStarted) {
        FireT0.start();
        rig.controller.SendPICThreshold(m_pulse);
        next = FiringInProgress;
    } else if (m_state >= Armed && status == ControllerReply::PulseMeasured && !m_result) {
        takeResult();
        next = FiringComplete; // a short pulse begins and ends between two polls
    } else if (m_state == WaitingToStart && (isActive || m_wasRequested) && hasStopped(TestChan)) {
        return callOff("its test has stopped"); // or its resume would fire
    } else if (m_state == WaitingToStart && isActive) {
        rig.controller.SendPICArm(m_pulse);
        next = Armed;
    } else if (m_state == Armed && rig.controller.wasAnswered() && !rig.controller.reply().hasPulseBegun()
               && hasStopped(TestChan)) {
        return callOff("its test has stopped");
    }
    enter(next);
}

void Firing::takeResult()
{
    const SupplyKind &supply = *m_pulse.supply;
    // Kept even if storing fails, so that the operator can read the values and note them down.
    m_result = pulseRecord(rig.controller.reply(), supply, rig.settings.calibration[supply.index()]);
    if (const Result<void> stored = storePulseRecord(TestChan, *m_result); !stored) {
        base::ShowSafeMessage(
            QString("The firing pulse of channel %1 is not in its data file; please note it down. %2")
                .arg(base::shownNumber(TestChan))
                .arg(stored.error()));
    }
}

void Firing::enter(FireState state)
{
    m_state = state;
    if (state == FiringComplete)
        rig.supplies.keepOutput();
    if (changed)
        changed();
}

} // namespace engine::dialogs::firing
