#include "engine/link/wire/wires.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/state/arrays.h"
#include "engine/link/logging.h"
#include "engine/link/wire/boardtable.h"

namespace engine::link {
namespace {

using base::TBoardComms;

constexpr int receiveBufferSize = 16 << 20;

quint16 replyPort()
{
    const auto &boards = base::arrays().boardComms;
    const auto first = std::ranges::find(boards, TBoardComms::udp, &TBoardComms::CommType);
    return quint16((first != boards.end() ? first->Port : defaultBoardPort) + 1);
}

// The EDA board answers to a number of its own, wherever it stands in the table.
const TBoardComms *recordOf(Station station)
{
    const auto &boards = base::arrays().boardComms;
    if (station.isFiringController)
        return nullptr;
    if (boards.has(station.number))
        return &boards[station.number];
    const auto eda = std::ranges::find(boards, EdaBoard, &TBoardComms::BoardType);
    return station.number == edaBoardNumber && eda != boards.end() ? &*eda : nullptr;
}

const platform::Endpoint &endpointOf(Station udpBoard)
{
    return recordOf(udpBoard)->ControllerSockAddr;
}

tl::unexpected<QString> badLength(const MsgType &message)
{
    return failure(QString("A board message cannot have %1 bytes.").arg(+message.NormMsg.MsgLen));
}

} // namespace

bool isReachedByUdp(Station station)
{
    const TBoardComms *board = recordOf(station);
    return board && board->CommType == TBoardComms::udp;
}

Result<void> UdpWire::send(const MsgType &message)
{
    if (!m_socket) {
        auto opened = platform::UdpSocket::open({.port = replyPort()});
        if (!opened)
            return failure(opened.error());
        m_socket = std::move(*opened);
        if (const int granted = m_socket->setReceiveBuffer(receiveBufferSize); granted < receiveBufferSize) {
            qCInfo(lcBoardLink) << "The system grants a receive buffer of only" << granted
                                << "bytes. For bursts of"
                                << "data points raise net.core.rmem_max to" << receiveBufferSize;
        }
    }
    const QByteArrayView datagram = datagramOf(message);
    if (datagram.isEmpty())
        return badLength(message);
    qCDebug(lcBoardLink) << "sent" << datagram.toByteArray().toHex(' ');
    return m_socket->sendTo(endpointOf(addresseeOf(message)), datagram);
}

std::optional<Wire::Arrival> UdpWire::receive(std::chrono::microseconds wait)
{
    const auto datagram =
        m_socket ? m_socket->receive(m_datagram, wait).value_or(std::nullopt) : std::nullopt;
    if (!datagram)
        return std::nullopt;
    const QByteArrayView bytes(m_datagram.data(), datagram->size);
    qCDebug(lcBoardLink) << "received" << bytes.toByteArray().toHex(' ');

    // The port is open to every network of the PC; only the board's own address may speak for the board.
    const std::optional<Reply> reply = decodeDatagram(bytes);
    if (reply && isReachedByUdp(reply->from) && endpointOf(reply->from).address == datagram->from.address)
        return Arrival{reply};
    return Arrival{};
}

Result<void> EthernetWire::open(const QString &adapterName)
{
    close();
    auto port = platform::EthernetPort::open(adapterName);
    m_whyClosed = port ? QString() : port.error();
    return std::move(port).map([this](auto opened) { m_port = std::move(opened); });
}

Result<void> EthernetWire::send(const MsgType &message)
{
    // Not before a board needs it: a tester whose boards all speak UDP can do without the adapter.
    if (!m_whyClosed.isEmpty())
        base::ShowSafeMessage(std::exchange(m_whyClosed, {})
                              + " The boards on raw Ethernet cannot be reached.");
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

} // namespace engine::link
