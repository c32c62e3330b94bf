#pragma once

#include "chamber/core/links/wire.h"
#include "platform/network/udpsocket.h"

namespace chamber {

// Datagrams to and from one chamber. One that comes from another address is never taken for its reply.
class UdpLink
{
public:
    using IsReply = std::function<bool(QByteArrayView datagram)>;

    explicit UdpLink(Wire wire) : m_wire(std::move(wire)) {}

    // From `localPort`, or from any free one. Where the peer is on this machine and holds the same port, only
    // the address that faces it is bound.
    Result<void> open(const QString &address, quint16 port, std::optional<quint16> localPort = {});
    void close() { m_socket.reset(); }

    Result<void> send(QByteArrayView datagram);
    Result<QByteArray> await(std::chrono::milliseconds limit, const IsReply &isReply = {});
    // Drops what came before, sends, and awaits the reply.
    Result<QByteArray> ask(QByteArrayView request, std::chrono::milliseconds limit,
                           const IsReply &isReply = {});

private:
    Wire m_wire;
    platform::Endpoint m_peer;
    std::optional<platform::UdpSocket> m_socket;
};

} // namespace chamber
