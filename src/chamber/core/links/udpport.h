#pragma once

#include "chamber/core/links/udplink.h"

namespace chamber {

// The one local port to which all chambers of a type answer, for lines that each speak with one of them.
class UdpPort
{
public:
    UdpPort(quint16 port, std::stop_token stop) : m_port(port), m_stop(std::move(stop)) {}

    // The chamber's reply, never another one's. One exchange at a time with each address.
    Result<QByteArray> ask(const platform::Endpoint &chamber, QByteArrayView request,
                           std::chrono::milliseconds limit, const UdpLink::IsReply &isReply);

private:
    Result<void> send(const platform::Endpoint &chamber, QByteArrayView request);
    std::optional<QByteArray> takeReply(quint32 address, const UdpLink::IsReply &isReply);
    void collect();

    quint16 m_port;
    std::stop_token m_stop;
    std::mutex m_mutex;
    std::optional<platform::UdpSocket> m_socket;
    std::map<quint32, QByteArrayList> m_arrived; // by the address of each chamber that was asked
};

} // namespace chamber
