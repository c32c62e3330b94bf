#pragma once

#include "simulator/common/host.h"
#include "simulator/firing/firingsupply.h"

namespace simulator {

// The controller that switches a supply onto an igniter and measures the pulse. Armed, it fires as soon as
// its button is pressed. It speaks raw Ethernet only.
class FiringController final : public Device
{
public:
    enum State : quint8 { Disarmed = 0, SetUp = 1, Armed = 2, Firing = 3, Measured = 8, ArmAborted = 130 };

    FiringController(SimulatedFiringSupply &agilent, SimulatedFiringSupply &tdk);

    State state = Disarmed;
    bool isButtonPressed = true;
    double igniterOhms = 2;
    double gain = 1;         // of its readings
    int relayDelay = 0;      // by which a pulse falls short, in 0.1 ms
    double speed = 1;        // simulated seconds a second
    QByteArrayList commands; // the ten bytes of each request but those for the status

private:
    Frames poll() override { return {}; }
    Frames carryOut(QByteArrayView frame) override;
    void advance();
    void fire();

    std::array<SimulatedFiringSupply *, 2> m_supplies;
    std::size_t m_supply = 0;
    quint32 m_width = 0;
    bool m_hasThreshold = false;
    std::array<quint16, 4> m_readings{};
    std::chrono::steady_clock::time_point m_start;
};

using SimulatedFiringController = Hosted<FiringController>;

// The controller with both of its supplies.
struct FiringRig {
    static Result<FiringRig> start(const QString &adapter);

    std::unique_ptr<SimulatedFiringSupply> agilent, tdk;
    std::unique_ptr<SimulatedFiringController> controller;
};

} // namespace simulator
