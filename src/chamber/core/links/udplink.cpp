#include "chamber/core/links/udplink.h"

#include "platform/network/sharedport.h"

namespace chamber {

using namespace std::chrono;

namespace {

Q_LOGGING_CATEGORY(lcUdp, "trevik.chamber.udp", QtInfoMsg)

} // namespace

Result<void> UdpLink::open(const QString &address, quint16 port, quint16 localPort)
{
    const auto ip = platform::parseAddress(address);
    if (!ip)
        return failure(QString("\"%1\" is no address of a chamber.").arg(address));
    const platform::Endpoint peer{*ip, port};
    if (m_socket && m_peer == peer)
        return {};
    close();
    m_peer = peer;
    m_localPort = localPort;
    const QString name = platform::endpointText(peer);
    const auto lock =
        platform::InstanceLock::tryAcquire("TREVIK_EV_LINK_" + name); // or it would get our replies
    if (!lock)
        return failure(lock.error());
    if (!*lock)
        return failure(QString("Another program speaks with the chambers at %1.").arg(name));
    m_lock = *lock;
    return openSocket();
}

void UdpLink::close()
{
    m_socket.reset();
    m_lock.reset();
}

Result<void> UdpLink::openSocket()
{
    m_socket.reset();
    auto socket = platform::openSharedPort(m_localPort, m_peer);
    if (!socket) {
        return failure(QString("Cannot open the UDP port %1 for the chamber at %2: %3.")
                           .arg(m_localPort)
                           .arg(platform::endpointText(m_peer), socket.error().reason()));
    }
    m_socket = std::move(*socket);
    return {};
}

Result<void> UdpLink::send(QByteArrayView datagram)
{
    if (!m_lock)
        return failure("The link to the chamber is closed.");
    qCDebug(lcUdp) << platform::endpointText(m_peer) << "sent" << datagram.toByteArray().toHex(' ');
    if (m_socket && m_socket->sendTo(m_peer, datagram))
        return {};
    // The socket keeps the address that this machine had when it was opened.
    return openSocket().and_then([&]() -> Result<void> {
        const auto sent = m_socket->sendTo(m_peer, datagram);
        return sent ? Result<void>() : failure(platform::endpointText(m_peer) + ": " + sent.error().reason());
    });
}

Result<QByteArray> UdpLink::await(milliseconds limit, const IsReply &isReply)
{
    constexpr microseconds look = 100ms;
    constexpr int longest = 4096;
    std::array<char, longest> buffer;
    const auto end = steady_clock::now() + limit;
    for (bool isLast = false; m_socket && !isLast && !m_wire.stop.stop_requested();) {
        const auto left = std::max(0us, duration_cast<microseconds>(end - steady_clock::now()));
        // A failure tells that nobody was there for an earlier datagram.
        const auto received = m_socket->receive(buffer, std::min(left, look)).value_or(std::nullopt);
        isLast = left == 0us;
        if (!received || received->size == 0)
            continue;
        m_wire.noteReply();
        const QByteArrayView datagram(buffer.data(), received->size);
        if (!isReply || isReply(datagram))
            return datagram.toByteArray();
    }
    return failure(QString("The chamber at %1 gives no reply.").arg(platform::endpointText(m_peer)));
}

void UdpLink::dropArrivals()
{
    constexpr int most = 1024; // of a device that never stops
    std::array<char, 1> buffer;
    for (int count = 0; m_socket && count < most; ++count) {
        if (const auto received = m_socket->receive(buffer); received && !*received)
            return;
    }
}

Result<QByteArray> UdpLink::ask(QByteArrayView request, milliseconds limit, const IsReply &isReply)
{
    dropArrivals();
    return send(request).and_then([&] { return await(limit, isReply); });
}

} // namespace chamber
