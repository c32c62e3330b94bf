/*
 * Converts IPv4 addresses to and from dotted text and exchanges datagrams over one descriptor. An
 * address is a number with its first part in the highest byte. `open` makes and binds the socket,
 * a move leaves -1 behind in the source, and failures come back as a text that names the endpoint.
 */
#include "platform/udpsocket.h"

#include "platform/clock.h"
#include "platform/sockets.h"

#include <poll.h>
#include <unistd.h>

namespace platform {

using posix::SocketAddress;

std::optional<quint32> parseAddress(QStringView dotted)
{
    // Tested separately because toUInt would also take a sign, as in "+1".
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    const auto parts = dotted.trimmed().split(u'.');
    if (parts.size() != 4)
        return std::nullopt;
    quint32 address = 0;
    for (const QStringView part : parts) {
        if (part.isEmpty() || part.size() > 3 || !std::ranges::all_of(part, isDigit) || part.toUInt() > 255)
            return std::nullopt;
        address = address << 8 | part.toUInt();
    }
    return address;
}

QString addressText(quint32 address)
{
    const auto byte = [&](int index) { return QString::number(address >> 8 * index & 0xFF); };
    return QStringList{byte(3), byte(2), byte(1), byte(0)}.join(u'.');
}

QString endpointText(Endpoint endpoint)
{
    return addressText(endpoint.address) + u':' + QString::number(endpoint.port);
}

// The default reads `errno` at the call, so nothing may change it between the failure and there.
static tl::unexpected<QString> cannot(const char *action, Endpoint endpoint, int error = errno)
{
    return posix::cannot(action, endpointText(endpoint), error);
}

Result<UdpSocket> UdpSocket::open(Endpoint local)
{
    posix::Descriptor socket = posix::openSocket(SOCK_DGRAM);
    SocketAddress address(local);
    if (!socket || ::bind(socket.get(), address.raw(), address.length) != 0)
        return cannot("open the UDP port", local);
    return UdpSocket(socket.release());
}

UdpSocket::UdpSocket(UdpSocket &&other) noexcept : m_descriptor(std::exchange(other.m_descriptor, -1)) {}

UdpSocket &UdpSocket::operator=(UdpSocket &&other) noexcept
{
    // The inner exchange empties `other` first, so assigning a socket to itself keeps its
    // descriptor.
    const posix::Descriptor old(std::exchange(m_descriptor, std::exchange(other.m_descriptor, -1)));
    return *this;
}

UdpSocket::~UdpSocket()
{
    if (m_descriptor >= 0)
        ::close(m_descriptor);
}

Endpoint UdpSocket::localEndpoint() const
{
    return posix::localEndpointOf(m_descriptor);
}

Result<void> UdpSocket::sendTo(Endpoint to, QByteArrayView bytes)
{
    SocketAddress address(to);
    if (::sendto(m_descriptor, bytes.data(), size_t(bytes.size()), 0, address.raw(), address.length) < 0)
        return cannot("send to", to);
    return {};
}

Result<std::optional<UdpSocket::Datagram>> UdpSocket::receive(std::span<char> buffer,
                                                              std::chrono::microseconds wait)
{
    const qint64 start = counterUs();
    for (;;) {
        SocketAddress from;
        const auto size = ::recvfrom(m_descriptor, buffer.data(), buffer.size(), 0, from.raw(), &from.length);
        // An empty datagram has size 0 and is still a result.
        if (size >= 0)
            return Datagram{size, from.endpoint()};
        // Kept before localEndpoint() runs, which may change `errno`.
        if (const int error = errno; error != EAGAIN)
            return cannot("receive on", localEndpoint(), error);
        // Reading came first, so a `wait` of 0 still takes a queued datagram. After a wake-up
        // without one, just the rest is waited: 3 ms of 5 when 2 have passed.
        const auto left = wait - std::chrono::microseconds(counterUs() - start);
        if (left.count() <= 0 || !posix::waitFor(m_descriptor, POLLIN, left))
            return std::nullopt;
    }
}

} // namespace platform
