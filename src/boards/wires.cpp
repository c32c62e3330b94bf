/*
 * Carries board messages over a UDP socket or a raw Ethernet port. Sending finds the addressee or
 * frame, refuses a message whose length yields no bytes, logs the bytes in hex and hands them on.
 * Receiving waits, logs and decodes, and tells silence from traffic that holds no reply.
 */
#include "boards/wires.h"

#include "boards/logging.h"
#include "records/boardmessage.h"

namespace boards {
namespace {

// 16 << 20 is 16 × 1,048,576 = 16,777,216 bytes, the figure the warning below names for rmem_max.
constexpr int receiveBufferSize = 16 << 20;

tl::unexpected<QString> badLength(const MsgType &message)
{
    return failure(QString("A board message cannot have %1 bytes.").arg(+message.NormMsg.MsgLen));
}

} // namespace

Result<void> UdpWire::open(quint16 port)
{
    return platform::UdpSocket::open({.port = port}).map([this](platform::UdpSocket socket) {
        m_socket = std::move(socket);
        // A smaller grant is only logged. The socket stays open and in use.
        if (const int granted = m_socket->setReceiveBuffer(receiveBufferSize); granted < receiveBufferSize) {
            qCInfo(lcBoardLink) << "The system grants a receive buffer of only" << granted
                                << "bytes. For bursts of"
                                << "data points raise net.core.rmem_max to" << receiveBufferSize;
        }
    });
}

Result<void> UdpWire::send(const MsgType &message)
{
    const platform::Endpoint *to = m_endpointOf(addresseeOf(message));
    if (!to)
        return failure("The board has no address.");
    // The socket takes the port after the board's, so a board on port 5000 is heard on 5001. A
    // failed open leaves m_socket empty, and the next send tries again.
    if (!m_socket) {
        if (const auto opened = open(quint16(to->port + 1)); !opened)
            return opened;
    }
    const QByteArrayView datagram = datagramOf(message);
    if (datagram.isEmpty())
        return badLength(message);
    qCDebug(lcBoardLink) << "sent" << datagram.toByteArray().toHex(' ');
    return m_socket->sendTo(*to, datagram);
}

std::optional<Wire::Arrival> UdpWire::receive(std::chrono::microseconds wait)
{
    const auto datagram =
        m_socket ? m_socket->receive(m_datagram, wait).value_or(std::nullopt) : std::nullopt;
    // A missing socket, a failed read and a wait that ran out end alike here, as nothing.
    if (!datagram)
        return std::nullopt;
    const QByteArrayView bytes(m_datagram.data(), datagram->size);
    qCDebug(lcBoardLink) << "received" << bytes.toByteArray().toHex(' ');

    // The port is open to every network of the PC; only the board's own address may speak for the board.
    const std::optional<Reply> reply = decodeDatagram(bytes);
    const platform::Endpoint *sender = reply ? m_endpointOf(reply->from) : nullptr;
    // Foreign traffic still counts as an arrival, but one without a reply.
    return sender && sender->address == datagram->from.address ? Arrival{reply} : Arrival{};
}

Result<void> EthernetWire::open(const QString &adapterName)
{
    close();
    auto port = platform::EthernetPort::open(adapterName);
    // The error must be copied before the next line moves from port.
    m_fault = port ? QString() : port.error();
    return std::move(port).map([this](auto opened) { m_port = std::move(opened); });
}

Result<void> EthernetWire::send(const MsgType &message)
{
    const QByteArrayView frame = ethernetFrameOf(message);
    if (frame.isEmpty())
        return badLength(message);
    qCDebug(lcBoardLink) << "sent" << frame.toByteArray().toHex(' ');
    return m_port.send(frame);
}

std::optional<Wire::Arrival> EthernetWire::receive(std::chrono::microseconds wait)
{
    const QByteArrayView frame = m_port.receive(wait).value_or(QByteArrayView());
    if (frame.isEmpty())
        return std::nullopt;
    qCDebug(lcBoardLink) << "received" << frame.toByteArray().toHex(' ');
    return Arrival{decodeEthernetFrame(frame)};
}

} // namespace boards
