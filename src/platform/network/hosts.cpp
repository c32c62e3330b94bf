/*
 * Turns host and service names into numbers through the system's resolver, and pings an address.
 * Both resolve functions go through lookUp, which gives address and port together, and each takes
 * the half it needs. echo sends what echoRequest builds, then reads packets until answers finds
 * the matching reply or the time is up.
 */
#include "platform/network/hosts.h"

#include "platform/bytes.h"
#include "platform/network/socket.h"
#include "platform/time/clock.h"

#include <QRandomGenerator>

#include <netdb.h>
#include <netinet/ip_icmp.h>

namespace platform {
namespace {

std::optional<Endpoint> lookUp(const char *host, const char *service)
{
    const addrinfo wanted{.ai_family = AF_INET};
    addrinfo *found = nullptr;
    if (::getaddrinfo(host, service, &wanted, &found) != 0)
        return std::nullopt;
    // The list belongs to the resolver, so the first entry is copied before the list is freed.
    // With AF_INET wanted, it is a sockaddr_in.
    const auto address = *reinterpret_cast<const sockaddr_in *>(found->ai_addr);
    ::freeaddrinfo(found);
    return Endpoint{ntohl(address.sin_addr.s_addr), ntohs(address.sin_port)};
}

icmphdr echoRequest()
{
    icmphdr request{.type = ICMP_ECHO};
    // The reply is recognized by this number alone. The identifier isn't compared, as the kernel
    // sets its own on a datagram ICMP socket.
    request.un.echo.sequence = quint16(QRandomGenerator::global()->generate());
    const quint32 sum = quint32(request.type) + request.un.echo.sequence;
    // Ones' complement sum with the carry added back in: type 8 and sequence 0xFFFF make 0x10007,
    // folded 0x10008, so the checksum is 0xFFF7.
    request.checksum = quint16(~(sum + (sum >> 16)));
    return request;
}

// A raw socket gets every ICMP packet of the machine, each behind its IP header.
bool answers(QByteArrayView packet, bool raw, const icmphdr &request)
{
    // The low four bits of an IP header count its length in 32-bit words: 0x45 gives 5 * 4 = 20
    // bytes to skip.
    const qsizetype start = raw ? (valueAt<quint8>(packet) & 0x0F) * 4 : 0;
    const auto reply = valueAt<icmphdr>(packet, start);
    return packet.size() >= start + qsizetype(sizeof reply) && reply.type == ICMP_ECHOREPLY
           && reply.un.echo.sequence == request.un.echo.sequence;
}

} // namespace

std::optional<quint32> resolveHost(const QString &name)
{
    if (const auto address = parseAddress(name))
        return address;
    const auto found = name.isEmpty() ? std::nullopt : lookUp(qUtf8Printable(name), nullptr);
    return found ? std::optional(found->address) : std::nullopt;
}

std::optional<quint16> resolveService(const QString &name)
{
    // The resolver would also take "+80" or nothing at all.
    if (name.isEmpty() || !name[0].isLetter())
        return std::nullopt;
    const auto found = lookUp(nullptr, qUtf8Printable(name.toLower()));
    return found ? std::optional(found->port) : std::nullopt;
}

Result<bool> echo(quint32 address, std::chrono::milliseconds wait)
{
    const auto open = [](int type) {
        return ::socket(AF_INET, type | SOCK_NONBLOCK | SOCK_CLOEXEC, IPPROTO_ICMP);
    };
    // The datagram kind needs no capability, so the raw kind is only the second attempt.
    int descriptor = open(SOCK_DGRAM);
    const bool raw = descriptor < 0;
    if (raw && (descriptor = open(SOCK_RAW)) < 0) {
        const QString reason = SocketError{errno}.reason();
        return failure(
            QString("Cannot ping: %1. Add the user's group to the setting net.ipv4.ping_group_range, "
                    "or give the program the capability CAP_NET_RAW.")
                .arg(reason));
    }
    Socket socket(descriptor);
    const icmphdr request = echoRequest();
    // A request that can't be sent, as without a route, counts as unanswered and not as a failure.
    if (!socket.sendTo({address, 0}, bytesOf(request)))
        return false;

    // Fixed once, so that packets from others don't start the wait anew.
    const qint64 end = counterUs() + std::chrono::microseconds(wait).count();
    std::array<char, 128> buffer;
    for (;;) {
        const auto packet =
            socket.receive(buffer, std::chrono::microseconds(end - counterUs())).value_or(std::nullopt);
        if (!packet)
            return false;
        if (packet->from.address == address && answers({buffer.data(), packet->size}, raw, request))
            return true;
    }
}

} // namespace platform
