#pragma once

#include "chamber/core/links/wire.h"
#include "platform/network/socket.h"
#include "platform/processes/instancelock.h"

namespace chamber {

// Datagrams to and from one chamber. One that comes from another address is never taken for its reply.
class UdpLink
{
public:
    using IsReply = std::function<bool(QByteArrayView datagram)>;

    explicit UdpLink(Wire wire) : m_wire(std::move(wire)) {}

    // From `localPort`, which the links to other chambers may have too. One program at a time speaks with
    // each.
    Result<void> open(const QString &address, quint16 port, quint16 localPort);
    void close();

    Result<void> send(QByteArrayView datagram);
    Result<QByteArray> await(std::chrono::milliseconds limit, const IsReply &isReply = {});
    // Drops what came before, sends, and awaits the reply.
    Result<QByteArray> ask(QByteArrayView request, std::chrono::milliseconds limit,
                           const IsReply &isReply = {});

private:
    Result<void> openSocket();
    void dropArrivals();

    Wire m_wire;
    platform::Endpoint m_peer;
    quint16 m_localPort = 0;
    std::optional<platform::InstanceLock> m_lock;
    std::optional<platform::Socket> m_socket;
};

} // namespace chamber
