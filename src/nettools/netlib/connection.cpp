#include "nettools/netlib/connection.h"

#include "net/typedaddress.h"
#include "nettools/filenames.h"
#include "nettools/netlib/tvknetlib.h"
#include "platform/files/paths.h"
#include "platform/network/socket.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "records/remote/commands.h"
#include "records/remote/payload.h"

namespace netlib {
namespace {

using namespace records::remote;
using namespace std::chrono;

constexpr seconds longestConnect(21), longestExchange(1);

struct Connection {
    platform::Socket socket;
    bool isLost = false;
    std::array<char, 2 * sizeof(TUDPData)> buffer{};

    // The protocol has no framing: what waits is one message.
    std::optional<QByteArrayView> receive(microseconds wait)
    {
        const auto received = socket.receive(buffer, wait);
        isLost = isLost || !received || (*received && (*received)->size == 0);
        if (isLost || !*received)
            return std::nullopt;
        return QByteArrayView(buffer.data(), (*received)->size);
    }
};

constinit std::optional<Connection> TCP;

// Replies carry no number, so this is all that tells a late one from the one that is awaited.
bool answers(const TUDPData &reply, const TUDPData &request)
{
    using enum Request;
    const bool isRange =
        platform::isOneOf(request.request(), ChannelSpecs, CalibrationDates, StatusFlags, Voltages, Currents);
    const bool isBeyondTheChannels = isRange && reply.Chan == 0 && reply.Len == 0;
    return reply.request() == request.request() && (reply.Chan == request.Chan || isBeyondTheChannels);
}

} // namespace

Reply PingIt(const TUDPData &request)
{
    if (!TCP)
        return tl::unexpected(TVKNET_NOT_CONNECTED);
    const auto deadline = steady_clock::now() + longestExchange;
    const auto left = [&] { return ceil<microseconds>(deadline - steady_clock::now()); };

    while (TCP->receive(0us) && left() > 0us) {
    } // replies that came too late
    TCP->isLost =
        TCP->isLost || !TCP->socket.send(wireBytes(request, headerSize + request.Len), longestExchange);
    if (TCP->isLost)
        return tl::unexpected(TVKNET_SEND_FAILED);

    for (microseconds wait = left(); wait > 0us && !TCP->isLost; wait = left()) {
        const auto block = TCP->receive(wait);
        if (block && block->size() >= headerSize && answers(messageFrom(*block), request))
            return messageFrom(*block);
    }
    return tl::unexpected(TVKNET_NO_REPLY);
}

QByteArray procedureName(const char *path)
{
    constexpr qsizetype longest = sizeof(TStartData01::ProcName);
    const QString name = platform::baseNameOf(platform::fromAnsi(QByteArray(path)));
    return platform::toAnsi(nettools::fileNameThatFits(name, longest), longest);
}

} // namespace netlib

int32_t OpenTvkNet(const char *IPaddress, uint32_t PortNum)
{
    using platform::Socket;
    netlib::TCP.reset();
    // Address 0, which is what a name becomes, would reach this very computer.
    const quint32 address =
        platform::parseAddress(net::TrimIPaddr(QString::fromLatin1(IPaddress))).value_or(0);
    auto socket = Socket::open(Socket::Kind::Tcp);
    if (address == 0 || !socket || !socket->connect({address, quint16(PortNum)}, netlib::longestConnect))
        return TVKNET_NOT_CONNECTED;
    netlib::TCP = netlib::Connection{std::move(*socket)};
    return TVKNET_OK;
}

int32_t CloseTvkNet()
{
    netlib::TCP.reset();
    return TVKNET_OK;
}
