#include "chamber/core/links/udplink.h"

#include "platform/network/exchange.h"

namespace chamber {

using namespace std::chrono;

namespace {

Q_LOGGING_CATEGORY(lcUdp, "trevik.chamber.udp", QtInfoMsg)

} // namespace

Result<void> UdpLink::open(const QString &address, quint16 port, std::optional<quint16> localPort)
{
    const auto ip = platform::parseAddress(address);
    if (!ip)
        return failure(QString("\"%1\" is no address of a chamber.").arg(address));
    const platform::Endpoint peer{*ip, port};
    if (m_socket && m_peer == peer)
        return {};
    close();
    m_peer = peer;
    auto socket = localPort == port ? platform::UdpSocket::openTowards(peer)
                                    : platform::UdpSocket::open({.port = localPort.value_or(0)});
    if (!socket)
        return failure(socket.error());
    m_socket = std::move(*socket);
    return {};
}

Result<void> UdpLink::send(QByteArrayView datagram)
{
    if (!m_socket)
        return failure("The link to the chamber is closed.");
    qCDebug(lcUdp) << platform::endpointText(m_peer) << "sent" << datagram.toByteArray().toHex(' ');
    return m_socket->sendTo(m_peer, datagram);
}

Result<QByteArray> UdpLink::await(milliseconds limit, const IsReply &isReply)
{
    constexpr milliseconds look = 100ms;
    const auto end = steady_clock::now() + limit;
    const platform::Patience patience{
        .limit = limit, .look = look, .goesOn = [this] { return !m_wire.stop.stop_requested(); }};
    while (m_socket) {
        auto rest = patience;
        rest.limit = std::max(0us, duration_cast<microseconds>(end - steady_clock::now()));
        const auto datagram = platform::awaitReply(*m_socket, m_peer.address, rest);
        if (!datagram)
            break;
        m_wire.noteReply();
        if (!isReply || isReply(*datagram))
            return *datagram;
    }
    return failure(QString("The chamber at %1 gives no reply.").arg(platform::endpointText(m_peer)));
}

Result<QByteArray> UdpLink::ask(QByteArrayView request, milliseconds limit, const IsReply &isReply)
{
    if (m_socket)
        platform::dropArrivals(*m_socket);
    return send(request).and_then([&] { return await(limit, isReply); });
}

} // namespace chamber
