#include "chamber/core/links/udpport.h"

#include "platform/time/clock.h"

namespace chamber {

using namespace std::chrono;

Result<QByteArray> UdpPort::ask(const platform::Endpoint &chamber, QByteArrayView request, milliseconds limit,
                                const UdpLink::IsReply &isReply)
{
    constexpr int betweenLooks = 2; // ms
    if (const auto sent = send(chamber, request); !sent)
        return failure(sent.error());
    for (const auto end = steady_clock::now() + limit; !m_stop.stop_requested();) {
        const bool isLast = steady_clock::now() >= end;
        if (const auto reply = takeReply(chamber.address, isReply))
            return *reply;
        if (isLast)
            break;
        platform::sleepMs(betweenLooks);
    }
    return failure(QString("The chamber at %1 gives no reply.").arg(platform::endpointText(chamber)));
}

Result<void> UdpPort::send(const platform::Endpoint &chamber, QByteArrayView request)
{
    const std::scoped_lock lock(m_mutex);
    if (!m_socket) {
        auto socket = platform::UdpSocket::open({.port = m_port});
        if (!socket)
            return failure(socket.error());
        m_socket = std::move(*socket);
    }
    collect();
    m_arrived[chamber.address].clear(); // they answer earlier requests
    return m_socket->sendTo(chamber, request);
}

std::optional<QByteArray> UdpPort::takeReply(quint32 address, const UdpLink::IsReply &isReply)
{
    const std::scoped_lock lock(m_mutex);
    collect();
    for (const QByteArray &datagram : std::exchange(m_arrived[address], {})) {
        if (isReply(datagram))
            return datagram;
    }
    return std::nullopt;
}

void UdpPort::collect()
{
    constexpr qsizetype mostKept = 16; // of a chamber that talks unasked
    std::array<char, 2048> buffer;
    for (;;) {
        const auto datagram = m_socket->receive(buffer, 0us);
        if (!datagram || !*datagram)
            return;
        const auto known = m_arrived.find((*datagram)->from.address);
        if (known != m_arrived.end() && known->second.size() < mostKept)
            known->second << QByteArray(buffer.data(), qsizetype((*datagram)->size));
    }
}

} // namespace chamber
