/*
 * Looks up the tester's devices at the DHCP server program and exchanges single datagrams with
 * them. ask() sends the server a request and takes the answer, one TClient, from shared memory;
 * the searches by board, MAC address or kind build on it. exchange() sends a message through the
 * one UDP socket and waits for a reply from that address. Controllers of eight channels get a
 * packed binary message, those of 32 and the cell balancers JSON. Nothing here is locked, so calls
 * must not overlap.
 */
#include "engine/instruments/network/iplink.h"

#include "engine/base/values/numbertexts.h"
#include "net/addresses.h"
#include "platform/bytes.h"
#include "platform/network/exchange.h"
#include "platform/oneof.h"
#include "platform/processes/requests.h"
#include "platform/texts/text.h"
#include "records/fields.h"

#include <QDeadlineTimer>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRandomGenerator>
#include <QtEndian>

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;
using records::ClientKind, records::IpRequest;

// The first is the port of this program's own socket, the others are those of the devices.
constexpr quint16 replyPort = 9999, narrowMuxPort = 8888, wideMuxPort = 57580, balancerPort = 8886;
constexpr auto serverTimeOut = 100ms, narrowMuxTimeOut = 100ms, versionTimeOut = 2000ms;
constexpr quint32 mostClients = 65536;
constexpr int longestJsonReply = 1024;
constexpr char wideMuxMethod[] = "TvkR290M", noVersion[] = "N/A";

#pragma pack(push, 1)
// Sent byte for byte as it lies in memory, hence the packing and the size check: 6 + 2 + 2 + 96 =
// 106.
struct TIPmsg {
    records::Text8<6> TREVIK{'T', 'R', 'E', 'V', 'I', 'K'};
    MuxCommand Command;
    quint16 data;
    std::array<char, 96> unused{};
};
#pragma pack(pop)
static_assert(sizeof(TIPmsg) == 106);

// `params` is inserted as it is and must already be valid JSON. The id, from 0 to 32766, lets a
// reply be matched to its call.
QByteArray call(const char *method, const QByteArray &params)
{
    constexpr int idsAvailable = 32767;
    return R"({"jsonrpc":"2.0","method":")" + QByteArray(method) + R"(","params":)" + params + R"(,"id":)"
           + QByteArray::number(QRandomGenerator::global()->bounded(idsAvailable)) + '}';
}

QJsonObject objectOf(const QByteArray &reply)
{
    // constData() makes the text end at the first zero byte, so padding after the JSON does no
    // harm. Text that can't be parsed gives an empty object.
    return QJsonDocument::fromJson(reply.left(longestJsonReply).constData()).object();
}

int idOf(const QByteArray &call)
{
    // -1 is never the id of a call, so a reply without an id can't pass for a late one.
    return objectOf(call).value("id").toInt(-1);
}

QString parameterOf(const QJsonObject &reply, const char *name)
{
    const QJsonValue value = reply.value("params")[name];
    return value.isUndefined() ? noVersion : value.toVariant().toString();
}

bool ping(const TClient &client)
{
    return net::PingHost(platform::addressText(addressOf(client)));
}

} // namespace

quint32 addressOf(const TClient &client)
{
    // The bytes are in network order: 1, 2, 3, 4 become 0x01020304 on any machine.
    return qFromBigEndian<quint32>(client.ClientIPAddr.data());
}

// Without the port no controller answers, which is what their callers report.
void IpLink::open()
{
    if (m_socket)
        return;
    if (auto socket = platform::UdpSocket::open({.port = replyPort}))
        m_socket = std::move(*socket);
}

std::optional<TClient> IpLink::ask(IpRequest request, int argument)
{
    // Opened at the first need and tried again at each request until it succeeds, as the server
    // may start later.
    if (!m_answer) {
        if (auto block = platform::SharedMemory::open(records::ipClientBlockName, sizeof(TClient)))
            m_answer = std::move(*block);
    }
    if (!m_answer || !platform::askProgram(records::ipRequestName, int(request), argument, serverTimeOut))
        return std::nullopt;
    // Returned as a value, because the next answer arrives in the same block.
    return platform::valueAt<TClient>({m_answer->bytes().data(), qsizetype(sizeof(TClient))});
}

void IpLink::reloadFixedAddresses()
{
    ask(IpRequest::ReloadFixedAddresses, 1);
}

std::optional<int> IpLink::clientCount()
{
    const std::optional<TClient> answer = ask(IpRequest::Count, 0);
    // The server puts the count into TransactionID. The cap keeps a senseless number from turning
    // negative as an int or making clients() ask without end.
    return answer ? std::optional(int(std::min(+answer->TransactionID, mostClients))) : std::nullopt;
}

std::optional<TClient> IpLink::client(int index)
{
    return ask(IpRequest::ByIndex, index);
}

// None unless all are known: the first of a part of them might be the wrong one.
std::vector<TClient> IpLink::clients()
{
    std::vector<TClient> all;
    for (int count = clientCount().value_or(0); std::ssize(all) < count;) {
        const std::optional<TClient> next = client(int(all.size()));
        if (!next)
            return {};
        all.push_back(*next);
    }
    return all;
}

// One request is enough if the board's first device is of the right kind; otherwise the whole list
// is searched. If that finds nothing, the first device's address is returned despite its kind:
// this is how PingIP(), which asks for Mux8, also reaches fan controllers.
quint32 IpLink::addressOfBoard(int Brd, ClientKind kind)
{
    const TClient first = ask(IpRequest::ByBoardAddress, Brd).value_or(TClient{});
    if (addressOf(first) == 0 || first.ClientType == kind)
        return addressOf(first);
    for (const TClient &each : clients()) {
        if (each.ClientRAWAddr == Brd && each.ClientType == kind)
            return addressOf(each);
    }
    return addressOf(first);
}

quint32 IpLink::GetIPfromMAC(const QString &MACAddrS)
{
    records::MacAddress mac;
    // Each byte takes three characters with its separator: byte 2 is read from characters 6 and 7.
    // An unreadable pair counts as 0.
    for (std::size_t index = 0; index < mac.size(); ++index)
        mac[index] = quint8(base::HexStrToIntDef(MACAddrS.mid(qsizetype(index) * 3, 2), 0));
    for (const TClient &each : clients()) {
        if (each.ClientMACAddr == mac)
            return addressOf(each);
    }
    return 0;
}

int IpLink::FirstArduinoMuxAddr()
{
    std::set<int> reachable;
    for (const TClient &each : clients()) {
        // The last byte of the MAC address serves as the board number. The set is sorted, so of 7
        // and 3 the result is 3.
        if (platform::isOneOf(each.ClientType, ClientKind::Mux8, ClientKind::Mux32) && ping(each))
            reachable.insert(each.ClientMACAddr.back());
    }
    return reachable.empty() ? -1 : *reachable.begin();
}

QString IpLink::FirstPrologixMAC()
{
    for (const TClient &each : clients()) {
        if (each.ClientType == ClientKind::GpibConverter && ping(each))
            return macText(each.ClientMACAddr);
    }
    return {};
}

std::optional<QByteArray> IpLink::exchange(platform::Endpoint to, QByteArrayView request,
                                           std::chrono::milliseconds timeOut)
{
    open();
    if (!m_socket || to.address == 0)
        return std::nullopt;
    // A reply left over from an earlier request would otherwise be taken for the answer to this
    // one.
    platform::dropArrivals(*m_socket);
    if (!m_socket->sendTo(to, request))
        return std::nullopt;
    return platform::awaitReply(*m_socket, to.address, {timeOut});
}

std::optional<QString> IpLink::PingIP(int Brd, MuxCommand command, quint16 data)
{
    const TIPmsg request{.Command = command, .data = data};
    const auto reply = exchange({addressOfBoard(Brd, ClientKind::Mux8), narrowMuxPort},
                                platform::bytesOf(request), narrowMuxTimeOut);
    if (!reply)
        return std::nullopt;
    // The text begins where the request has its data, at byte 8, and ends at the first zero byte.
    // A reply shorter than that gives an empty text, not nothing.
    return platform::fromAnsi(reply->mid(offsetof(TIPmsg, data)).constData());
}

bool IpLink::PingIP32Mux(int Brd, int MuxPos, std::chrono::milliseconds Timeout)
{
    const quint32 address = addressOfBoard(Brd, ClientKind::Mux32);
    if (address != 0)
        lastControllerAddress = address;
    const QByteArray params = R"({"channel":)" + QByteArray::number(MuxPos) + R"(,"state":true})";
    const QByteArray request = call(wideMuxMethod, params);
    // Covers both waits below, so a late answer doesn't lengthen the call beyond Timeout.
    const QDeadlineTimer deadline(Timeout);
    auto reply = exchange({address, wideMuxPort}, request, Timeout);
    // The late answer to the call before says nothing about this one.
    const auto overdue = m_overdue.find(address);
    // If call 100 timed out and call 200 now receives a reply with id 100, that reply is dropped
    // and the rest of the time is spent waiting for the right one.
    if (reply && overdue != m_overdue.end() && idOf(*reply) == overdue->second)
        reply =
            platform::awaitReply(*m_socket, address, {std::chrono::milliseconds(deadline.remainingTime())});
    if (reply)
        m_overdue.erase(address);
    else
        m_overdue[address] = idOf(request);
    // Any reply that isn't the overdue one counts; its content isn't examined.
    return reply.has_value();
}

void IpLink::ResetArduinoMux32()
{
    // With no time to wait, the answer is not of interest. Before PingIP32Mux() has found an
    // address nothing is sent.
    exchange({lastControllerAddress, wideMuxPort}, call(wideMuxMethod, R"({"channel":254})"), 0ms);
}

QString IpLink::GetArduinoVersion32(quint32 address)
{
    const auto reply =
        exchange({address, wideMuxPort}, call(wideMuxMethod, R"({"channel":255})"), versionTimeOut);
    // Silence gives an empty text, while a reply of another form gives "N/A".
    if (!reply)
        return {};
    const QJsonObject object = objectOf(*reply);
    return object.value("jsonrpc") == "2.0" && object.value("method") == wideMuxMethod
               ? parameterOf(object, "Dev. FVer")
               : noVersion;
}

QString IpLink::GetCellBalancerVersion(quint32 address)
{
    const auto reply =
        exchange({address, balancerPort}, call("TvkBalance", R"({"FClass":0,"FNum":0})"), versionTimeOut);
    // Here silence gives "N/A" as well, since an empty reply has no parameters.
    return platform::trim(parameterOf(objectOf(reply.value_or(QByteArray())), "Version"));
}

} // namespace engine::instruments
