#pragma once

#include "simulator/board/simulatedboard.h"
#include "simulator/common/lines.h"
#include "simulator/common/peer.h"

#include <deque>

namespace simulator {

// A laboratory meter that speaks SCPI over TCP, at the ports of both makers, or at the end of a SerialMeter.
// As every peer it can be silent, late, or split its replies.
class Meter final : public Peer
{
public:
    static constexpr quint32 usualAddress = 0xC0A87FC8; // 192.168.127.200

    struct Input {
        double amperes = 0;
        double volts = 0;
    };
    using Leads = std::function<Input()>;

    explicit Meter(Leads leads, quint32 address = usualAddress)
        : Peer(address, {.tcp = {5025, 3490}}), m_leads(std::move(leads))
    {}

    int overloads = 0; // these readings are out of range
    int garbled = 0;   // these have a wrong character
    bool failsAcal = false;
    std::deque<int> errors;  // which it reports one by one
    double deviation = 1e-6; // of its statistics
    double ohms = 0.05;      // of what its four wires lie across
    QByteArrayList heard;    // all but the requests for a reading

    // Whatever line it came on.
    QByteArray hear(QByteArrayView bytes);

private:
    QByteArray receive(quint16, QByteArrayView bytes, platform::Endpoint) override { return hear(bytes); }
    QByteArray answer(const QByteArray &command);
    QByteArray reading();

    Leads m_leads;
    LineBuffer m_lines;
    QByteArray m_display;
    bool m_measuresCurrent = false;
};

using SimulatedMeter = NetworkedPeer<Meter>;

// To whichever channel of these boards is in maintenance: the voltage leads lie across a shunt while a
// current flows, and otherwise at the channel's terminals. The boards must outlive the meter.
Meter::Leads leadsTo(std::vector<SimulatedBoard *> boards, double shuntOhms);

} // namespace simulator
