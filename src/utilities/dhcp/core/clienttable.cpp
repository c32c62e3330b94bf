#include "utilities/dhcp/core/clienttable.h"

#include "platform/files/files.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "utilities/dhcp/core/reservations.h"

Q_LOGGING_CATEGORY(lcDhcp, "trevik.dhcp", QtInfoMsg)

namespace dhcp {
namespace {

constexpr char clientsName[] = "\\DHCP.dat", approvedName[] = "\\ApprovedMACs.dat";

// `step` is the distance from one pair of digits to the next.
MacAddress macOf(QStringView digits, qsizetype step, quint8 fallback)
{
    MacAddress mac;
    for (qsizetype index = 0; quint8 & byte : mac) {
        bool isNumber = false;
        const uint value = digits.mid(index++ * step, 2).toUInt(&isNumber, 16);
        byte = isNumber ? quint8(value) : fallback;
    }
    return mac;
}

std::optional<TClient> clientOf(const QString &line)
{
    const QString written = platform::trim(line.section(u'\t', 0, 0));
    const TIPAddr address = IPStrToAddr(written);
    const auto type = platform::parseInt(line.section(u'\t', 2));
    if (IPAddrToStr(address) != written || !type || *type < 0 || *type > 0xFFFF)
        return std::nullopt;
    TClient client{.ClientIPAddr = address,
                   .ClientMACAddr = macOf(line.section(u'\t', 1, 1), 3, 0),
                   .ClientType = ClientKind(*type)};
    client.ClientRAWAddr = boardAddress(client.ClientType, client.ClientMACAddr);
    return client;
}

Result<QStringList> linesOf(const QString &path)
{
    return platform::isMissing(path) ? Result<QStringList>() : platform::readLines(path);
}

} // namespace

TIPAddr IPStrToAddr(QStringView text)
{
    TIPAddr address{};
    const auto parts = text.split(u'.');
    for (qsizetype index = 0; index < std::min<qsizetype>(parts.size(), std::ssize(address)); ++index) {
        const int value = platform::parseInt(platform::trim(parts[index])).value_or(0);
        address[size_t(index)] = value >= 0 && value <= 255 ? quint8(value) : 0;
    }
    return address;
}

QString IPAddrToStr(const TIPAddr &address)
{
    return QString("%1.%2.%3.%4").arg(address[0]).arg(address[1]).arg(address[2]).arg(address[3]);
}

quint16 boardAddress(ClientKind type, const MacAddress &mac)
{
    using enum ClientKind;
    return platform::isOneOf(type, ChannelController, AuxController, SmbController, Mux8, FanController,
                             NextFanController, Mux32)
               ? mac.back()
               : noBoard;
}

QString describe(ClientKind type)
{
    switch (type) {
    case ClientKind::ChannelController:
        return "Channel controller";
    case ClientKind::AuxController:
        return "Aux controller";
    case ClientKind::SmbController:
        return "SMB controller";
    case ClientKind::FraFixed:
        return "FRA Trevik fixed IP";
    case ClientKind::FraDhcp:
        return "FRA Trevik DHCP IP";
    case ClientKind::Mux8:
    case ClientKind::Mux32:
        return "Arduiono MUX controller";
    case ClientKind::FanController:
        return "TvkAeolo fan controller";
    case ClientKind::NextFanController:
        return "The next fan controller";
    case ClientKind::Chambers:
        return "EV chambers";
    case ClientKind::GpibConverter:
        return "ProLogix GPIB converter";
    case ClientKind::CanController:
        return "CAN controller";
    case ClientKind::Plc:
        return "Kostrel PLC";
    case ClientKind::TdkSupply:
        return "TDK_IP";
    case ClientKind::AgilentSupply:
        return "AgilentIP";
    case ClientKind::TecnologicComputer:
        return "Tecnologic Systems";
    case ClientKind::Approved:
        return "Approved device";
    default:
        return "Unknown device";
    }
}

ClientTable::ClientTable(QString systemFolder, const TIPAddr &MyIPaddr)
    : ClientList{{.ClientIPAddr = MyIPaddr, .FixedIP = true, .ClientRAWAddr = noBoard}},
      m_systemFolder(std::move(systemFolder))
{}

Result<void> ClientTable::load()
{
    return LoadDynamicClients().and_then([this] { return LoadFixedAddresses(); }).and_then([this] {
        return LoadApprovedMACs();
    });
}

Result<void> ClientTable::LoadDynamicClients()
{
    return linesOf(m_systemFolder + clientsName).and_then([this](const QStringList &lines) -> Result<void> {
        for (int number = 1; const QString &line : lines) {
            const QString text = platform::trim(line);
            const auto client = clientOf(text);
            if (!client && !text.isEmpty())
                return failure(
                    QString("Line %1 of %2 doesn't begin with an IP address and end with the number of a "
                            "device type. Correct it or remove it.")
                        .arg(number)
                        .arg(m_systemFolder + clientsName));
            if (client)
                ClientList.push_back(*client);
            ++number;
        }
        return {};
    });
}

Result<void> ClientTable::LoadApprovedMACs()
{
    return linesOf(m_systemFolder + approvedName).map([this](const QStringList &lines) {
        for (QString digits : lines) {
            digits = platform::trim(digits.remove(u'-'));
            if (digits.size() == 12)
                m_approved.push_back(macOf(digits, 2, 255));
        }
    });
}

Result<void> ClientTable::LoadFixedAddresses()
{
    const auto all = reservations(m_systemFolder);
    if (!all)
        return failure(all.error());
    const TClient own = ClientList.front();
    std::erase_if(ClientList, [](const TClient &client) { return client.FixedIP; });
    ClientList.insert(ClientList.begin(), own);
    for (const TClient &reserved : *all) {
        // Or a multiplexer that no longer asks for its address would still be looked for at the old one.
        if (reserved.ClientRAWAddr != noBoard) {
            std::erase_if(ClientList, [&](const TClient &client) {
                return !client.FixedIP && client.ClientType == reserved.ClientType
                       && client.ClientRAWAddr == reserved.ClientRAWAddr;
            });
        }
        ClientList.push_back(reserved);
    }
    return {};
}

Result<void> ClientTable::StoreDynamicClients() const
{
    QByteArray content;
    for (const TClient &client : ClientList) {
        if (!client.FixedIP)
            content += QString("%1\t%2\t%3\r\n")
                           .arg(IPAddrToStr(client.ClientIPAddr), macText(client.ClientMACAddr))
                           .arg(quint16(client.ClientType))
                           .toLatin1();
    }
    // Most devices only ask again for what they have, and the disk may be slow.
    const QString path = m_systemFolder + clientsName;
    return platform::fileHolds(path, content) ? Result<void>() : platform::replaceFile(path, content);
}

std::optional<TIPAddr> ClientTable::GetNewIPAddr() const
{
    constexpr int first = 10, last = 254;
    for (int candidate = first; candidate <= last; ++candidate) {
        const auto has = [&](const TClient &client) { return client.ClientIPAddr.back() == candidate; };
        if (std::ranges::none_of(ClientList, has)) {
            TIPAddr address = ClientList.front().ClientIPAddr;
            address.back() = quint8(candidate);
            return address;
        }
    }
    return std::nullopt;
}

int ClientTable::GetClientNumFromRAWAddr(quint16 board) const
{
    const auto has = [&](const TClient &client) { return client.ClientRAWAddr == board; };
    const auto found = std::ranges::find_if(ClientList, has);
    return found == ClientList.end() ? -1 : int(found - ClientList.begin());
}

TClient *ClientTable::find(const MacAddress &mac)
{
    const auto has = [&](const TClient &client) { return client.ClientMACAddr == mac; };
    const auto found = std::ranges::find_if(ClientList, has);
    return found == ClientList.end() ? nullptr : &*found;
}

bool ClientTable::isApproved(const MacAddress &mac) const
{
    return std::ranges::find(m_approved, mac) != m_approved.end();
}

} // namespace dhcp
