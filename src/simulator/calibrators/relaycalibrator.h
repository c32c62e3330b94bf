#pragma once

#include "simulator/calibrators/wiring.h"
#include "simulator/common/host.h"

namespace simulator {

// The relay auto-calibrator: it takes bytes for its two ports from the boards' Ethernet, and never answers.
class RelayCalibrator final : public Device
{
public:
    static constexpr int address = 60;
    static constexpr std::array shunts{10000.0, 100.0, 1.0, 0.05};

    explicit RelayCalibrator(Wiring &wiring) : Device(address), m_wiring(wiring) {}

    std::array<quint8, 16> latches{};                // by the first value of their pair
    std::vector<std::pair<quint16, quint8>> outputs; // all that it has heard

private:
    Frames poll() override { return {}; }
    Frames carryOut(QByteArrayView frame) override;
    void latch(quint8 pair);

    Wiring &m_wiring;
    quint8 m_data = 0, m_control = 0;
};

using SimulatedRelayCalibrator = Hosted<RelayCalibrator>;

} // namespace simulator
