#include "net/udp.h"

#include "platform/texts/text.h"

namespace net {

using platform::Socket;

constexpr size_t largestDatagram = 65'535;

THxUdp::THxUdp()
{
    (void)openSocket(); // without one SendData is false, and SetListeningPort tells why
}

THxUdp::~THxUdp()
{
    stop();
    m_socket.close();
}

Result<void> THxUdp::openSocket()
{
    if (m_socket.isOpen())
        return {};
    auto socket = Socket::open(Socket::Kind::Udp);
    if (!socket)
        return failure("Invalid udp-socket returned, message: " + socketErrorText(socket.error()));
    socket->allowBroadcast();
    m_socket.set(std::move(*socket));
    return {};
}

Result<void> THxUdp::SetListeningPort(const QString &text)
{
    m_bound = false;
    m_socket.close();
    m_local = {};
    return openSocket().and_then([&] { return m_local.setPort(text); }).and_then([&] {
        m_listeningPort = text;
        return Listen();
    });
}

Result<void> THxUdp::Listen()
{
    if (m_bound)
        return {};
    if (m_local.port == unsetText)
        return failure("UDP Server-port not set");
    // A socket that has sent has a port of the system's choice and can't be bound any more.
    m_socket.close();
    if (const auto opened = openSocket(); !opened)
        return opened;
    if (const auto bound = m_socket.borrow()->bind(m_local.endpoint); !bound) {
        Notify(socketErrorText(bound.error()));
        return {};
    }
    m_bound = true;
    wake();
    return {};
}

Result<void> THxUdp::SetDestinationAddress(const QString &text)
{
    const std::lock_guard lock(m_mutex);
    return m_destination.setAddress(text);
}

Result<void> THxUdp::SetDestinationPort(const QString &text)
{
    const std::lock_guard lock(m_mutex);
    return m_destination.setPort(text);
}

QString THxUdp::GetDestinationAddress() const
{
    const std::lock_guard lock(m_mutex);
    return m_destination.address;
}

QString THxUdp::GetDestinationPort() const
{
    const std::lock_guard lock(m_mutex);
    return m_destination.port;
}

QString THxUdp::GetRcvAddress() const
{
    const std::lock_guard lock(m_mutex);
    return m_lastSender ? platform::addressText(m_lastSender->address) : unsetText.toString();
}

QString THxUdp::GetRcvPort() const
{
    const std::lock_guard lock(m_mutex);
    return m_lastSender ? QString::number(m_lastSender->port) : QString();
}

Result<bool> THxUdp::SendData(QByteArrayView bytes)
{
    const std::lock_guard lock(m_mutex);
    if (m_destination.address == unsetText)
        return failure("Destination-address not set.");
    if (m_destination.port == unsetText)
        return failure("Destination-port not set");
    const auto socket = m_socket.borrow();
    return socket && socket->sendTo(m_destination.endpoint, bytes);
}

Result<bool> THxUdp::Reply(QByteArrayView bytes)
{
    {
        const std::lock_guard lock(m_mutex);
        m_destination.endpoint = m_lastSender.value_or(m_destination.endpoint);
    }
    return SendData(bytes);
}

Result<bool> THxUdp::ReplyStr(const QString &text)
{
    return Reply(platform::toAnsi(text) + '\0');
}

Result<QByteArray> THxUdp::ReceiveData()
{
    auto socket = m_socket.borrow();
    if (!socket)
        return QByteArray();
    std::array<char, largestDatagram> buffer;
    const auto received = socket->receive(buffer);
    socket.reset();
    if (!received)
        return failure(socketErrorText(received.error()));
    if (!*received)
        return QByteArray();

    const std::lock_guard lock(m_mutex);
    m_lastSender = (*received)->from;
    return QByteArray(buffer.data(), (*received)->size);
}

void THxUdp::ExecProc()
{
    if (waitForData({m_bound ? m_socket.borrow() : nullptr}).empty())
        return;
    const auto bytes = ReceiveData();
    if (!bytes)
        Notify(bytes.error());
    else if (!bytes->isEmpty())
        deliverData([&] { fire(OnDataAvailable, *bytes, GetRcvAddress(), GetRcvPort()); });
}

} // namespace net
