#include "utilities/dhcp/core/requests.h"

#include "platform/bytes.h"

namespace dhcp {
namespace {

enum Message : quint8 { Discover = 1, Offer = 2, Request = 3, Acknowledgement = 5 };
enum Option : quint8 { Subnet = 1, LeaseTime = 51, MessageKind = 53, Server = 54, End = 255 };

std::optional<ClientKind> typeOf(const MacAddress &mac, const ClientTable &clients)
{
    static const std::map<QByteArray, ClientKind> makers{
        {QByteArray("TRVK\0", 5), ClientKind::Mux8},
        {"TRVK\1", ClientKind::FanController},
        {"TRVK\2", ClientKind::NextFanController},
        {"TRVK\3", ClientKind::Mux32},
        {QByteArray("\x00\x21\x69", 3), ClientKind::GpibConverter},
        {QByteArray("\x00\xD0\x69", 3), ClientKind::TecnologicComputer},
        {QByteArray("\x00\x1E\xC0", 3), ClientKind::OtherComputer}};
    for (const auto &[prefix, type] : makers) {
        if (platform::bytesOf(mac).startsWith(prefix))
            return type;
    }
    return clients.isApproved(mac) ? std::optional(ClientKind::Approved) : std::nullopt;
}

QByteArray replyTo(const TDHCP &request, Message message, const TIPAddr &address, const ServerAddress &server)
{
    constexpr std::array<quint8, 4> oneDay{0x00, 0x01, 0x51, 0x80};
    TDHCP reply = request;
    reply.MessageType = 2;
    reply.SecsElapsed = 0;
    reply.ClientIPAddr = reply.GatewayIPAddr = {};
    reply.YourIPAddr = address;
    reply.NextServerIPAddr = server.MyIPaddr;
    reply.OptionA = {MessageKind, 1, message};
    QByteArray bytes = platform::bytesOf(reply).first(offsetof(TDHCP, Options)).toByteArray();
    const auto append = [&](Option option, const std::array<quint8, 4> &value) {
        bytes += char(option);
        bytes += char(value.size());
        bytes += platform::bytesOf(value);
    };
    append(Server, server.MyIPaddr);
    append(LeaseTime, oneDay);
    append(Subnet, server.SubNet);
    return bytes + char(End);
}

TClient *enter(ClientTable &clients, const MacAddress &mac)
{
    const std::optional<TIPAddr> address = clients.GetNewIPAddr();
    if (!address)
        return nullptr;
    return &clients.ClientList.emplace_back(TClient{.ClientIPAddr = *address, .ClientMACAddr = mac});
}

} // namespace

Handled ManageDHCPRequest(ClientTable &clients, const ServerAddress &server, const TDHCP &request,
                          const std::function<void(QByteArrayView reply)> &send)
{
    const MacAddress mac = request.ClientMACAddr;
    const auto type = typeOf(mac, clients);
    if (request.MessageType != 1 || request.OptionA[0] != MessageKind || request.OptionA[1] != 1 || !type)
        return {};
    const quint8 message = request.OptionA[2];
    TClient *client = clients.find(mac);
    if (message == Discover) {
        if (!client)
            client = enter(clients, mac);
        if (!client)
            return {.problem = "No address is left for the device " + macText(mac)
                               + ". Remove devices that are gone from DHCP.dat, and start TvkIP again."};
        client->TransactionID = request.TransactionID;
        client->ClientType = *type;
        send(replyTo(request, Offer, client->ClientIPAddr, server));
    } else if (message == Request && client) {
        send(replyTo(request, Acknowledgement, client->ClientIPAddr, server));
        client->TransactionID = 0;
        client->FixedIP = false;
        client->ClientRAWAddr = boardAddress(*type, mac);
        const auto stored = clients.StoreDynamicClients();
        return {.assigned = *client, .problem = stored ? QString() : stored.error()};
    }
    return {};
}

} // namespace dhcp
