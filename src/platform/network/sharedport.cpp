/*
 * Opens a datagram socket on a local port that others may share, and ties it to one device's
 * address so that the kernel sorts out the senders.
 */
#include "platform/network/sharedport.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include <cerrno>

namespace platform {
namespace {

tl::unexpected<SocketError> failed(int error = errno)
{
    return tl::unexpected(SocketError{error});
}

} // namespace

SocketResult<quint32> ownAddressTowards(Endpoint peer)
{
    // Connecting a datagram socket sends nothing. It makes the kernel choose a route and with it
    // the local address, which is then read back.
    return Socket::open(Socket::Kind::Udp).and_then([&](Socket probe) {
        return probe.connect(peer, std::chrono::milliseconds(20)).and_then([&] {
            return probe.localEndpoint().map([](Endpoint own) { return own.address; });
        });
    });
}

SocketResult<Socket> openSharedPort(quint16 localPort, Endpoint peer)
{
    const int descriptor = ::socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (descriptor < 0)
        return failed();
    // The Socket owns the descriptor from here on, so every early return closes it.
    Socket socket(descriptor);
    socket.allowBroadcast();
    const int on = 1;
    ::setsockopt(descriptor, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);

    auto bound = socket.bind({0, localPort});
    // Address 0 can clash with a socket bound to any single address, where the one address that
    // faces the peer may still be free.
    if (!bound && bound.error().native == EADDRINUSE) {
        bound = ownAddressTowards(peer).and_then([&](quint32 address) {
            return socket.bind({address, localPort});
        });
    }
    if (!bound)
        return failed(bound.error().native);

    // The system hands each datagram to the socket that is connected with its sender. Port 0 is any.
    sockaddr_in sender{AF_INET, 0, {htonl(peer.address)}, {}};
    if (::connect(descriptor, reinterpret_cast<sockaddr *>(&sender), sizeof sender) != 0)
        return failed();
    return socket;
}

} // namespace platform
