#pragma once

#include "simulator/common/peer.h"

namespace simulator {

// The relays between an analyzer and eight or 32 cells.
class MuxController final : public Peer
{
public:
    enum class Kind {
        Eight,
        EightWithoutBitMaps, // an older one, which knows only positions
        ThirtyTwo,           // opens no relay by itself
    };

    MuxController(quint32 address, Kind kind);

    quint32 relays = 0; // a bit for each cell that is connected
    bool relaysStick = false;

private:
    QByteArray receive(quint16 port, QByteArrayView bytes, platform::Endpoint from) override;
    void restart() override { relays = 0; }

    QByteArray carryOut(QByteArrayView request);
    QByteArray carryOutCall(QByteArrayView request);
    quint32 set(quint32 wanted) { return relaysStick ? relays : relays = wanted; }

    Kind m_kind;
};

using SimulatedMuxController = NetworkedPeer<MuxController>;

} // namespace simulator
