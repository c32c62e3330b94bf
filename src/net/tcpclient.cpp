#include "net/tcpclient.h"

namespace net {
namespace {

using platform::Endpoint;
using platform::Socket;

Q_LOGGING_CATEGORY(lcClient, "trevik.net.client", QtInfoMsg)

constexpr std::chrono::seconds longestConnect(21);

} // namespace

THxTcpClient::THxTcpClient()
{
    m_socket.OnDisconnect = [this] {
        resetTexts();
        synchronize([this] { fire(OnConnectionClosed); });
    };
}

THxTcpClient::~THxTcpClient()
{
    stop();
    m_socket.CloseSocket();
}

NamedEndpoint THxTcpClient::server() const
{
    const std::lock_guard lock(m_mutex);
    return m_server;
}

void THxTcpClient::resetTexts()
{
    const std::lock_guard lock(m_mutex);
    m_server = {.endpoint = m_server.endpoint};
}

Result<void> THxTcpClient::SetAddress(const QString &text)
{
    const std::lock_guard lock(m_mutex);
    return m_server.setAddress(text);
}

Result<void> THxTcpClient::SetPort(const QString &text)
{
    m_socket.Disconnect();
    const std::lock_guard lock(m_mutex);
    return m_server.setPort(text);
}

Result<QString> THxTcpClient::GetAddress() const
{
    if (!GetConnected())
        return server().address;
    return m_socket.peer().map([](Endpoint peer) { return platform::addressText(peer.address); });
}

Result<QString> THxTcpClient::GetPort() const
{
    if (!GetConnected())
        return server().port;
    return m_socket.peer().map([](Endpoint peer) { return QString::number(peer.port); });
}

Result<QString> THxTcpClient::GetXAddr() const
{
    const auto socket = m_socket.GetSocket();
    if (!socket)
        return QString();
    const auto local = socket->localEndpoint();
    if (!local)
        return failure(QString::number(local.error().number()));
    return platform::addressText(local->address);
}

Result<bool> THxTcpClient::Connect(const std::stop_token &stop)
{
    if (GetConnected())
        return true;
    const NamedEndpoint target = server();
    if (target.port == unsetText)
        return failure("Server-port not set");
    auto socket = Socket::open(Socket::Kind::Tcp);
    if (!socket)
        return failure("Invalid socket returned, message: " + socketErrorText(socket.error()));

    const auto connected = [&] {
        const std::stop_callback giveUp(stop, [&] { socket->shutDown(); });
        return socket->connect(target.endpoint, longestConnect);
    }();
    qCDebug(lcClient, "TvkNetLib: BlockSkt.Connect| winsock.setopt: %d, winsock.connect: %d", 0,
            connected ? 0 : -1);
    if (!connected || stop.stop_requested()) {
        resetTexts();
        return false;
    }
    m_socket.SetSocket(std::move(*socket));
    wake();
    return true;
}

Result<void> THxTcpClient::SetConnected(bool connected)
{
    if (connected)
        return Connect().map([](bool) {});
    m_socket.Disconnect();
    return {};
}

void THxTcpClient::ExecProc()
{
    if (waitForData({m_socket.GetSocket()}).empty())
        return;
    const auto bytes = m_socket.ReceiveData();
    if (!bytes)
        Notify(bytes.error());
    else if (!bytes->isEmpty())
        deliverData([&] { fire(OnDataAvailable, *bytes); });
}

} // namespace net
