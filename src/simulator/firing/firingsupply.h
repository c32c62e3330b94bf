#pragma once

#include "simulator/common/peer.h"

#include <QByteArrayList>

namespace simulator {

// One of the two supplies that fire thermal batteries, at 192.168.127.251 and .252.
class FiringSupply : public Peer
{
public:
    enum Kind { Agilent, Tdk };
    struct Output {
        double volts = 0, amps = 0;
        bool operator==(const Output &) const = default;
    };

    explicit FiringSupply(Kind kind);

    Output output() const { return m_isOn ? m_set : Output(); }

    QByteArrayList heard; // with their terminators
    bool answersWrongly = false;

private:
    QByteArray receive(quint16 port, QByteArrayView bytes, platform::Endpoint from) override;
    void restart() override;

    Kind m_kind;
    Output m_set;
    bool m_isOn = false;
    QByteArray m_display;
};

using SimulatedFiringSupply = NetworkedPeer<FiringSupply>;

} // namespace simulator
