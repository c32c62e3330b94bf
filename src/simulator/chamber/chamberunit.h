#pragma once

#include "simulator/chamber/climate.h"
#include "simulator/common/peer.h"

namespace simulator {

// A chamber's own controller without its wires: it hears bytes and says bytes. SimulatedChamber puts it on
// the network, SerialChamber on a serial port.
class ChamberUnit
{
public:
    virtual ~ChamberUnit() = default;

    // All the bytes of one arrival, which may be a part of a request or several. An empty answer is none.
    virtual QByteArray answer(QByteArrayView bytes) = 0;
    // As when the power comes back.
    virtual void restart() {}

    Climate climate;
    QByteArrayList heard; // the requests, as each kind notes them
};

// On the network. Its faults are those of every peer.
template<std::derived_from<ChamberUnit> Unit>
class ChamberPeer final : public Peer
{
public:
    template<typename... Arguments>
    ChamberPeer(quint32 address, Ports ports, Arguments &&...arguments)
        : Peer(address, std::move(ports)), unit(std::forward<Arguments>(arguments)...)
    {}

    Unit unit;

private:
    QByteArray receive(quint16, QByteArrayView bytes, platform::Endpoint) override
    {
        return any().answer(bytes);
    }
    void restart() override { any().restart(); }
    ChamberUnit &any() { return unit; }
};

template<std::derived_from<ChamberUnit> Unit>
using SimulatedChamber = NetworkedPeer<ChamberPeer<Unit>>;

} // namespace simulator
