/*
 * Calibrates a supply by firing a pulse at each of two set points and fitting a line from what the
 * controller measured to what the supply was set to. The methods queue their steps on the rig's
 * sequence, and the step that finds the first reading starts the second pulse; the second reading
 * leads to the fit. Success and failure both pass through finish(), which withdraws the output
 * before it reports.
 */
#include "engine/dialogs/firing/calibration.h"

namespace engine::dialogs::firing {
namespace {

using namespace std::chrono_literals;

constexpr auto pulseTime = 2000ms, setupPause = 100ms, currentReadingTime = 3000ms, pollPause = 10ms;
constexpr int mostPolls = 50;
constexpr double leastShare = 0.1; // of what the supply was set to, in a reading of any use
constexpr float voltageThreshold = -1, currentThreshold = 1;

// Kept alive by its steps.
class Calibration : public std::enable_shared_from_this<Calibration>
{
public:
    Calibration(Rig &rig, const SupplyKind &supply, Quantity quantity, CalibrationDone done)
        : m_rig(rig), m_supply(supply), m_isVoltage(quantity == Quantity::Voltage), m_done(std::move(done))
    {}

    void firePulse();
    void finish(const Result<SupplyCalibration> &outcome);

private:
    SupplyOutput output(std::size_t point) const
    {
        return (m_isVoltage ? m_supply.voltagePoints : m_supply.currentPoints)[point];
    }
    double valueOf(SupplyOutput output) const { return m_isVoltage ? output.volts : output.amps; }
    void measure(const Pulse &pulse);
    void awaitReadings(int polls);
    void giveUpOnController();
    Result<SupplyCalibration> fit() const;

    Rig &m_rig;
    const SupplyKind &m_supply;
    bool m_isVoltage;
    CalibrationDone m_done;
    std::vector<ControllerReply> m_replies;
};

void Calibration::firePulse()
{
    const Pulse pulse{&m_supply, m_isVoltage ? voltageThreshold : currentThreshold, pulseTime.count()};
    m_rig.controller.SendPICStop();
    // The number of readings so far picks the set point: 0 for the first pulse, 1 for the second.
    m_rig.supplies.SetPowerSupply(output(m_replies.size()));
    m_rig.sequence.pause(m_supply.settlingTime);
    m_rig.controller.SendPICSetup(pulse);
    m_rig.sequence.then([this, self = shared_from_this(), pulse] {
        // Without the setup it would still report the pulse before.
        m_rig.controller.wasAnswered() ? measure(pulse) : giveUpOnController();
    });
}

void Calibration::measure(const Pulse &pulse)
{
    m_rig.sequence.pause(setupPause);
    m_rig.controller.SendPICArm(pulse);
    m_rig.sequence.pause(pulseTime);
    m_rig.controller.SendPICThreshold(pulse);
    m_rig.sequence.pause(m_isVoltage ? m_supply.voltageReadingTime : currentReadingTime);
    awaitReadings(mostPolls);
}

void Calibration::awaitReadings(int polls)
{
    m_rig.controller.PollPIC();
    // A poll without an answer counts like one that came too early, so the controller gets 50
    // polls, 10 ms apart, before it is given up.
    m_rig.sequence.then([this, self = shared_from_this(), polls] {
        const FiringController &controller = m_rig.controller;
        if (controller.wasAnswered() && controller.reply().fire_stat == ControllerReply::PulseMeasured) {
            m_replies.push_back(controller.reply());
            return m_replies.size() == 1 ? firePulse() : finish(fit());
        }
        if (polls == 1)
            return giveUpOnController();
        m_rig.sequence.pause(pollPause);
        awaitReadings(polls - 1);
    });
}

void Calibration::giveUpOnController()
{
    m_rig.controller.SendPICStop();
    finish(failure("No reply from PIC"));
}

Result<SupplyCalibration> Calibration::fit() const
{
    const auto point = [this](std::size_t at) {
        return metrology::Point{valueOf(m_replies[at].measured(m_supply)), valueOf(output(at))};
    };
    // x is the raw reading and y the setting, so the line turns a reading into the real output.
    // Point 0 is taken as the higher setting.
    const metrology::Point low = point(1), high = point(0);
    // For settings of 10 V and 20 V, a low reading under 1 V is refused. So are readings of 10.2 V
    // and 10.8 V, as 0.6 V is less than a tenth of the 10 V between the settings.
    const std::optional<metrology::Line> line = metrology::lineThrough(low, high);
    // A supply that misses a setting gives no pulse, or the same one twice.
    if (!line || low.x < leastShare * low.y || high.x - low.x < leastShare * (high.y - low.y)) {
        return failure("The readings of the two pulses do not follow the output of the supply. Check the "
                       "connections and calibrate again.");
    }
    // Starting from the present constants keeps those that this calibration does not measure.
    SupplyCalibration calibration = m_rig.settings.calibration[m_supply.index()];
    (m_isVoltage ? calibration.V : calibration.I) = *line;
    // In units of 0.1 ms, like fire_PW: 2000 ms measured as 19950 gives 50, the 5 ms that
    // Firing::start() then adds to a duration.
    if (m_isVoltage)
        calibration.T.offset = 10.0 * pulseTime.count() - m_replies[0].fire_PW;
    return calibration;
}

void Calibration::finish(const Result<SupplyCalibration> &outcome)
{
    m_rig.supplies.withdrawOutput();
    // The step takes its own copy of the callback, so it does not need this object to live on.
    m_rig.sequence.then([done = m_done, outcome] { done(outcome); });
}

} // namespace

void calibrate(Rig &rig, const SupplyKind &supply, Quantity quantity, const CalibrationDone &done)
{
    const auto calibration = std::make_shared<Calibration>(rig, supply, quantity, done);
    rig.supplies.InitPowerSupply(supply, [calibration](bool answered) {
        answered ? calibration->firePulse() : calibration->finish(failure("PS comm error"));
    });
}

} // namespace engine::dialogs::firing
