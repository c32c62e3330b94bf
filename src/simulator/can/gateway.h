#pragma once

#include "simulator/common/peer.h"

#include <QByteArrayList>

namespace simulator {

// A CAN gateway with a bus behind it. Once it has been configured it hands on what the bus carries.
class CanGateway final : public Peer
{
public:
    enum class Type { Udp = 1, Tcp = 3 };

    struct Frame {
        quint32 identifier = 0;
        QByteArray data;
        bool isExtended = false;

        bool operator==(const Frame &) const = default;
    };

    CanGateway(quint32 address, Type type, quint16 port = 6768);

    std::vector<Frame> bus;                     // sent in turn
    std::function<void()> refreshBus;           // before that
    std::function<void(const Frame &)> onWrite; // a device on the bus hears what the tester says
    int framesPerSecond = 50;
    bool acceptsSettings = true;

    QByteArrayList commands;    // the last ones heard, without their ends
    std::vector<Frame> written; // the last ones that the tester put on the bus
    qint64 framesSent = 0;
    int restarts = 0;

    // Any bytes, in place of a frame.
    void forward(QByteArrayView datagram) { send(m_destination, datagram); }

private:
    QByteArray receive(quint16 port, QByteArrayView bytes, platform::Endpoint from) override;
    platform::Endpoint replyAddress(platform::Endpoint) const override { return m_destination; }
    void tick() override;
    Clock::duration timeToTick() const override;
    void restart() override;

    QByteArray setUp(const QByteArray &command);
    void write(const QByteArray &text);

    platform::Endpoint m_destination;
    bool m_isConfigured = false;
    bool m_owesAcknowledgement = false;
    double m_framesDue = 0;
    Clock::time_point m_lastTick = Clock::now();
};

using SimulatedCanGateway = NetworkedPeer<CanGateway>;

} // namespace simulator
