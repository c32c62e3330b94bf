/*
 * Puts a datagram Socket behind calls whose failures are sentences that name the endpoint.
 */
#include "platform/network/udpsocket.h"

#include "platform/network/sharedport.h"
#include "platform/posix.h"

namespace platform {

static tl::unexpected<QString> cannot(const char *action, Endpoint endpoint, SocketError error)
{
    return posix::cannot(action, endpointText(endpoint), error.native);
}

Result<UdpSocket> UdpSocket::open(Endpoint local)
{
    auto socket = Socket::open(Socket::Kind::Udp);
    // bind runs only on a socket that did open, so this one check covers both steps and reports
    // whichever failed.
    if (const auto bound = socket.and_then([&](Socket &opened) { return opened.bind(local); }); !bound)
        return cannot("open the UDP port", local, bound.error());
    socket->allowBroadcast();
    return UdpSocket(std::move(*socket));
}

Result<UdpSocket> UdpSocket::openTowards(Endpoint peer)
{
    // Address 0, which hears on all local addresses, is tried first. If the address towards the
    // peer can't be found either, this first failure is what the caller gets.
    Result<UdpSocket> socket = open({0, peer.port});
    if (!socket) {
        if (const auto own = ownAddressTowards(peer))
            return open({*own, peer.port});
    }
    return socket;
}

Endpoint UdpSocket::localEndpoint() const
{
    // Address 0 and port 0 stand for an endpoint that the system couldn't tell.
    return m_socket.localEndpoint().value_or(Endpoint());
}

Result<void> UdpSocket::sendTo(Endpoint to, QByteArrayView bytes)
{
    if (const auto sent = m_socket.sendTo(to, bytes); !sent)
        return cannot("send to", to, sent.error());
    return {};
}

Result<std::optional<UdpSocket::Datagram>> UdpSocket::receive(std::span<char> buffer,
                                                              std::chrono::microseconds wait)
{
    const auto received = m_socket.receive(buffer, wait);
    // A wait that ran out is no failure, but a success without a datagram.
    if (!received)
        return cannot("receive on", localEndpoint(), received.error());
    return *received;
}

} // namespace platform
