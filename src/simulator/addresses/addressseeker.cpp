/*
 * Acts as a DHCP client towards the server on this machine: it sends a discover, waits for the
 * reply, sends a request and returns the address from the second reply.
 */
#include "simulator/addresses/addressseeker.h"

#include "platform/bytes.h"
#include "platform/network/exchange.h"

#include <QtEndian>

namespace simulator {
namespace {

constexpr quint32 thisMachine = 0x7F000001;
constexpr quint16 serverPort = 67, clientPort = 68;

QByteArray question(const records::MacAddress &mac, char message)
{
    // Fields that aren't set below have to be zero.
    QByteArray datagram(300, 0);
    datagram[0] = 1; // a request,
    datagram[1] = 1; // over Ethernet,
    datagram[2] = char(mac.size());
    // Each replacement is as long as what it replaces, so the later offsets stay right.
    datagram.replace(28, qsizetype(mac.size()), platform::bytesOf(mac).toByteArray());
    datagram.replace(236, 4, "\x63\x82\x53\x63"); // whose options follow
    datagram.replace(240, 3, QByteArray{"\x35\x01"} + message);
    datagram[243] = char(255);
    return datagram;
}

} // namespace

Result<quint32> seekAddress(const records::MacAddress &mac)
{
    constexpr char discover = 1, request = 3;
    // The offered address fills bytes 16 to 19, well inside the shortest reply asked for.
    constexpr qsizetype addressAt = 16, shortestReply = 244;
    constexpr std::chrono::seconds limit(20);
    auto socket = platform::UdpSocket::open({.port = clientPort});
    if (!socket)
        return failure(socket.error());
    quint32 address = 0;
    for (const char message : {discover, request}) {
        if (const auto sent = socket->sendTo({thisMachine, serverPort}, question(mac, message)); !sent)
            return failure(sent.error());
        const auto reply = platform::awaitReply(*socket, thisMachine, {limit}, shortestReply);
        if (!reply)
            return failure("The DHCP server doesn't answer.");
        // The reply to the request overwrites the address from the offer.
        address = qFromBigEndian<quint32>(reply->constData() + addressAt);
    }
    return address;
}

} // namespace simulator
