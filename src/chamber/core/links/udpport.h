#pragma once

#include "chamber/core/links/udplink.h"

namespace chamber {

// The one local port to which all chambers of a type answer, for lines that each speak with one of them.
class UdpPort
{
public:
    UdpPort(quint16 port, Wire wire) : m_port(port), m_wire(std::move(wire)) {}

    // The chamber's reply, never another one's. One exchange at a time with each address.
    Result<QByteArray> ask(const platform::Endpoint &chamber, QByteArrayView request,
                           std::chrono::milliseconds limit, const UdpLink::IsReply &isReply);

private:
    UdpLink &linkTo(quint32 address);

    quint16 m_port;
    Wire m_wire;
    std::mutex m_mutex; // for the map alone: each link belongs to one line
    std::map<quint32, UdpLink> m_links;
};

} // namespace chamber
