#include "chamber/core/links/tcplink.h"

#include "platform/network/hosts.h"

namespace chamber {

using namespace std::chrono;
using platform::Socket;

namespace {

Q_LOGGING_CATEGORY(lcTcp, "trevik.chamber.tcp", QtInfoMsg)

constexpr milliseconds connectLimit = 5s, sendLimit = 1s;
constexpr qsizetype longestReply = 65536; // of a peer that never ends

} // namespace

Result<void> TcpLink::connect(const QString &address, quint16 port)
{
    const auto ip = platform::parseAddress(address);
    if (!ip)
        return failure(QString("\"%1\" is no address of a chamber.").arg(address));
    const platform::Endpoint peer{*ip, port};
    while (m_socket && m_socket->canRead(0us) && receive(0ms)) {
        // until it is clear whether the peer has closed the connection since
    }
    if (m_socket && m_peer == peer)
        return {};
    close();
    m_arrived.clear();
    m_peer = peer;

    auto socket = Socket::open(Socket::Kind::Tcp);
    auto connected = platform::SocketResult<void>();
    if (socket) {
        const std::stop_callback end(m_wire.stop, [&] { socket->shutDown(); });
        connected = socket->connect(peer, connectLimit);
    }
    if (!socket || !connected) {
        const int error = (socket ? connected.error() : socket.error()).number();
        return failure(
            QString("%1 %2. Windows Socket error: %3").arg(m_failedConnection, address).arg(error));
    }
    m_socket = std::move(*socket);
    return {};
}

Result<void> TcpLink::CheckConnection(const QString &address, quint16 port)
{
    constexpr milliseconds pingLimit = 1s; // behind a radio link it takes its time
    const auto ip = platform::parseAddress(address);
    const bool isNew = !m_socket || !ip || m_peer != platform::Endpoint{*ip, port};
    if (isNew && ip && m_pingsFirst && !platform::echo(*ip, pingLimit).value_or(true)) {
        close();
        return failure("Cannot ping address " + address);
    }
    const Result<void> connected = connect(address, port);
    m_pingsFirst = !connected;
    return connected;
}

Result<void> TcpLink::send(QByteArrayView bytes)
{
    if (!m_socket)
        return failure("The connection to the chamber is closed.");
    qCDebug(lcTcp) << platform::endpointText(m_peer) << "sent" << bytes.toByteArray().toHex(' ');
    if (const auto sent = m_socket->send(bytes, sendLimit); !sent)
        return lose(sent.error().reason());
    return {};
}

Result<QByteArray> TcpLink::await(const TakeReply &take, milliseconds limit)
{
    for (const auto end = steady_clock::now() + limit;;) {
        if (const auto reply = take(m_arrived)) {
            m_wire.noteReply();
            qCDebug(lcTcp) << platform::endpointText(m_peer) << "answered" << reply->toHex(' ');
            return *reply;
        }
        const auto left = ceil<milliseconds>(end - steady_clock::now());
        if (left <= 0ms || m_wire.stop.stop_requested())
            return lose("no reply");
        if (const auto received = receive(left); !received)
            return failure(received.error());
    }
}

Result<QByteArray> TcpLink::ask(QByteArrayView request, const TakeReply &take, milliseconds limit)
{
    m_arrived.clear();
    while (m_socket && m_socket->canRead(0us)) {
        if (const auto dropped = receive(0ms); !dropped)
            return failure(dropped.error());
        m_arrived.clear();
    }
    return send(request).and_then([&] { return await(take, limit); });
}

Result<void> TcpLink::receive(milliseconds limit)
{
    if (!m_socket)
        return failure("The connection to the chamber is closed.");
    std::array<char, 4096> buffer;
    const auto received = [&] {
        const std::stop_callback end(m_wire.stop, [this] { m_socket->shutDown(); });
        return m_socket->receive(buffer, limit);
    }();
    if (!received)
        return lose(received.error().reason());
    if (!*received)
        return {};
    if ((*received)->size == 0)
        return lose("it has closed the connection");
    m_arrived.append(buffer.data(), (*received)->size);
    if (m_arrived.size() > longestReply)
        return lose("it sends without end");
    return {};
}

tl::unexpected<QString> TcpLink::lose(const QString &sentence)
{
    close();
    return failure(QString("The chamber at %1 fails: %2.").arg(platform::endpointText(m_peer), sentence));
}

} // namespace chamber
