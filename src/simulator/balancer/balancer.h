#pragma once

#include "simulator/common/peer.h"

#include <QJsonObject>

namespace simulator {

// A cell balancer board with eight cells. It balances until all its active cells lie at the set voltage.
class Balancer final : public Peer
{
public:
    struct Request {
        Clock::time_point time;
        QByteArray text;
        QJsonObject params;
    };

    explicit Balancer(quint32 address, quint16 port = 8886) : Peer(address, {{port}}), m_port(port) {}

    std::array<double, 8> cells = {3.61, 3.72, 3.66, 3.70, 3.64, 3.75, 3.68, 3.63};
    double voltsPerSecond = 0.005;
    int error = 0;
    bool isBalancing = false;
    bool hearsStarts = true;

    std::vector<Request> orders; // the starts, stops and clears

private:
    QByteArray receive(quint16 port, QByteArrayView bytes, platform::Endpoint from) override;
    platform::Endpoint replyAddress(platform::Endpoint sender) const override
    {
        return {sender.address, quint16(m_port + 1)};
    }
    void tick() override;
    Clock::duration timeToTick() const override;
    void restart() override;

    void start(const QJsonObject &params);

    quint16 m_port;
    double m_setVoltage = 0;
    std::size_t m_activeCells = 0;
    Clock::time_point m_lastTick = Clock::now();
};

using SimulatedBalancer = NetworkedPeer<Balancer>;

} // namespace simulator
