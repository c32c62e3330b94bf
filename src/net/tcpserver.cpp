#include "net/tcpserver.h"

#include "platform/time/clock.h"

namespace net {
namespace {

using platform::Endpoint;
using platform::Socket;

// Clients beyond it would wait for seconds whenever the UI thread is busy for a moment.
constexpr int backlog = 128;
// Out of descriptors, the waiting client stays in the queue and the thread would spin.
constexpr int pauseAfterFailedAcceptMs = 20;

} // namespace

THxTcpServer::~THxTcpServer()
{
    stop();
    m_listener.close();
    for (const Connection &connection : connections()) {
        if (connection)
            connection->CloseSocket();
    }
}

Result<void> THxTcpServer::SetPort(const QString &text)
{
    if (!m_listener.close())
        return m_local.setPort(text);
    m_local = {};
    return m_local.setPort(text).and_then([this] { return Listen(); });
}

QString THxTcpServer::GetPort() const
{
    const auto listener = m_listener.borrow();
    return listener ? QString::number(listener->localEndpoint().value_or(m_local.endpoint).port)
                    : m_local.port;
}

Result<void> THxTcpServer::Listen()
{
    if (m_listener.isOpen())
        return {};
    if (m_local.port == unsetText)
        return failure("Server-port not set");
    auto socket = Socket::open(Socket::Kind::Tcp);
    const auto listening =
        socket.and_then([this](Socket &opened) { return opened.listen(m_local.endpoint, backlog); });
    if (!listening)
        return failure(socketErrorText(listening.error()));
    m_listener.set(std::move(*socket));
    wake();
    return {};
}

Result<bool> THxTcpServer::SendData(QByteArrayView bytes, int descriptor)
{
    return CheckDescr(descriptor).map([&](const Connection &connection) {
        return connection->SendData(bytes);
    });
}

Result<QString> THxTcpServer::GetClientAddress(int descriptor) const
{
    return CheckDescr(descriptor).and_then(&THxBlockSocket::peer).map([](Endpoint peer) {
        return platform::addressText(peer.address);
    });
}

Result<QString> THxTcpServer::GetClientPort(int descriptor) const
{
    return CheckDescr(descriptor).and_then(&THxBlockSocket::peer).map([](Endpoint peer) {
        return QString::number(peer.port);
    });
}

Result<THxTcpServer::Connection> THxTcpServer::CheckDescr(int descriptor) const
{
    const std::lock_guard lock(m_mutex);
    if (descriptor < 0 || descriptor >= std::ssize(m_connections))
        return failure("Invalid descriptor (out of bounds)");
    const Connection &connection = m_connections[size_t(descriptor)];
    if (!connection || !connection->isConnected())
        return failure(QString("Connection is closed for descr: %1").arg(descriptor));
    return connection;
}

std::vector<THxTcpServer::Connection> THxTcpServer::connections() const
{
    const std::lock_guard lock(m_mutex);
    return m_connections;
}

// Every readable connection gets one turn a step, so that a flood on one can't starve the others.
void THxTcpServer::ExecProc()
{
    const std::vector<Connection> watched = connections();
    std::vector<SharedSocket::Loan> loans;
    for (const Connection &connection : watched)
        loans.push_back(connection ? connection->GetSocket() : nullptr);
    loans.push_back(m_listener.borrow());

    const auto state = life();
    for (const size_t index : waitForData(std::move(loans))) {
        if (state->terminated)
            return;
        if (index < watched.size())
            receiveFrom(*watched[index], int(index));
        else
            AcceptClient();
    }
}

void THxTcpServer::receiveFrom(THxBlockSocket &connection, int descriptor)
{
    const auto bytes = connection.ReceiveData();
    if (!bytes) {
        Notify(bytes.error());
    } else if (!bytes->isEmpty()) {
        stampArrival();
        synchronize([&] {
            if (connection.isConnected()) // a failed send may have reported its end meanwhile
                fire(OnDataAvailable, *bytes, descriptor);
        });
    }
}

void THxTcpServer::AcceptClient()
{
    auto listener = m_listener.borrow();
    if (!listener)
        return;
    auto socket = listener->accept();
    listener.reset();
    if (!socket) {
        platform::sleepMs(pauseAfterFailedAcceptMs);
        return;
    }
    const auto connection = std::make_shared<THxBlockSocket>();
    connection->SetSocket(std::move(*socket));
    // Listed only now, so that nothing meant for the descriptor's last holder can reach the new client.
    synchronize([&] { fire(OnNewClient, AddConnection(connection)); });
}

int THxTcpServer::AddConnection(const Connection &connection)
{
    const std::lock_guard lock(m_mutex);
    const auto descriptor = int(std::ranges::find(m_connections, Connection()) - m_connections.begin());
    if (descriptor == std::ssize(m_connections))
        m_connections.emplace_back();
    connection->OnDisconnect = [this, descriptor] { HandleDisconnect(descriptor); };
    m_connections[size_t(descriptor)] = connection;
    return descriptor;
}

void THxTcpServer::HandleDisconnect(int descriptor)
{
    if (!synchronize([&] { fire(OnClientAborted, descriptor); }))
        return;
    const std::lock_guard lock(m_mutex);
    m_connections[size_t(descriptor)].reset();
}

} // namespace net
