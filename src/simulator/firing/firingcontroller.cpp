/*
 * Simulates a controller that fires one of two supplies into an igniter and reports the measured
 * pulse. A setup request chooses supply and width, an arm order readies it, and advance() then
 * goes on to Firing and Measured. No timer runs: the state moves only while a request is carried
 * out, so a client has to keep asking. fire() reads the supply's settings at that moment and turns
 * them into readings.
 */
#include "simulator/firing/firingcontroller.h"

#include "platform/bytes.h"

#include <cmath>

namespace simulator {
namespace {

using platform::bytesOf;

constexpr int typeAt = 17, orderAt = 18, fireBitAt = 20, widthAt = 23, requestSize = 10;
constexpr quint8 replyKind = 11, tdkFireBit = 8;
constexpr int furtherBytes = 41;
// In the order of m_supplies, since m_supply indexes both.
constexpr FiringSupply::Output fullScales[] = {{20, 10}, {150, 66}};

enum Type { SetupType = 1, StatusType = 2, OrderType = 3 };
enum Order { StopOrder = 1, ArmOrder = 2, ThresholdOrder = 4 };

} // namespace

FiringController::FiringController(SimulatedFiringSupply &agilent, SimulatedFiringSupply &tdk)
    : Device(QByteArray("M00FC").append('\0')), m_supplies{&agilent, &tdk}
{}

Device::Frames FiringController::carryOut(QByteArrayView frame)
{
    const int type = frame[typeAt], order = frame[orderAt];
    if (type != StatusType)
        commands << frame.sliced(typeAt, requestSize).toByteArray();
    if (type == SetupType) {
        state = SetUp;
        m_supply = frame[fireBitAt] == tdkFireBit;
        // In units of 0.1 ms: 500 asked for with a delay of 20 gives 480, or 48 ms.
        m_width = platform::valueAt<quint32>(frame, widthAt) - quint32(relayDelay);
        m_hasThreshold = false;
    } else if (type == OrderType && order == StopOrder) {
        state = Disarmed;
    } else if (type == OrderType && order == ArmOrder) {
        // Each arming needs a setup of its own; a second arm order in a row aborts.
        state = state == SetUp ? Armed : ArmAborted;
    } else if (type == OrderType && order == ThresholdOrder) {
        m_hasThreshold = true;
    }
    // With the button pressed, the reply to the arm order already says Firing.
    advance();

    QByteArray data = QByteArray().append(char(state)).append(char(isButtonPressed));
    data.append(bytesOf(m_readings)).append(bytesOf(m_width));
    for (char byte = 1; byte <= furtherBytes; ++byte)
        data.append(byte);
    return {reply(replyKind, data)};
}

void FiringController::advance()
{
    const std::chrono::duration<double, std::ratio<1, 10'000>> elapsed =
        std::chrono::steady_clock::now() - m_start;
    // One step a request at most. Without a threshold order the pulse stays in Firing however long
    // it lasts.
    if (state == Armed && isButtonPressed)
        fire();
    else if (state == Firing && m_hasThreshold && elapsed.count() * speed >= m_width)
        state = Measured;
}

void FiringController::fire()
{
    // Settings sent just before may still wait in the supply's socket; without this the pulse
    // would use the old ones.
    m_supplies[m_supply]->catchUp();
    const FiringSupply::Output set = m_supplies[m_supply]->with(&FiringSupply::output);
    // The lower limit wins: 12 V across 2 ohm would drive 6 A, but a limit of 5 A holds it there.
    // On the first supply both readings are then half of full scale, 512.
    const double amps = std::min(set.amps, set.volts / igniterOhms);
    const auto reading = [this](double share) {
        return quint16(std::lround(std::min(share * gain, 1.0) * 1023));
    };
    m_readings = {};
    m_readings[2 * m_supply] = reading(amps * igniterOhms / fullScales[m_supply].volts);
    m_readings[2 * m_supply + 1] = reading(amps / fullScales[m_supply].amps);
    m_start = std::chrono::steady_clock::now();
    state = Firing;
}

Result<FiringRig> FiringRig::start(const QString &adapter)
{
    auto agilent = SimulatedFiringSupply::start(FiringSupply::Agilent);
    auto tdk = SimulatedFiringSupply::start(FiringSupply::Tdk);
    auto wire = openEthernetWire(adapter);
    if (!agilent || !tdk || !wire)
        return failure(!agilent ? agilent.error() : !tdk ? tdk.error() : wire.error());
    auto controller = std::make_unique<SimulatedFiringController>(
        std::make_unique<FiringController>(**agilent, **tdk), std::move(*wire));
    // The controller points to the supplies, which stay in place when their owners move. As the
    // last member it is destroyed before them.
    return FiringRig{std::move(*agilent), std::move(*tdk), std::move(controller)};
}

} // namespace simulator
