#pragma once

#include "platform/result.h"
#include "records/devices/ipclient.h"

#include <QLoggingCategory>

#include <optional>
#include <vector>

Q_DECLARE_LOGGING_CATEGORY(lcDhcp)

namespace dhcp {

using records::ClientKind, records::MacAddress, records::macText, records::TClient;
using TIPAddr = std::array<quint8, 4>; // in the order of the dotted form; zeros: none

inline constexpr quint16 noBoard = 65535;

// What can't be read of a dotted address is 0.
TIPAddr IPStrToAddr(QStringView text);
QString IPAddrToStr(const TIPAddr &address);

// Only the maker's controllers have a board address: the last byte of their hardware address.
quint16 boardAddress(ClientKind type, const MacAddress &mac);
QString describe(ClientKind type);

// The devices with their addresses: this computer first, then those that have asked for one, which keep
// theirs for good, and the reservations of the tester's settings. Whoever looks something up takes the first
// that fits.
class ClientTable
{
public:
    ClientTable(QString systemFolder, const TIPAddr &MyIPaddr);

    // Everything that the system folder knows.
    Result<void> load();
    // A failure leaves the reservations as they were.
    Result<void> LoadFixedAddresses();
    // Whoever has asked for an address, into DHCP.dat.
    Result<void> StoreDynamicClients() const;

    // Nothing when all are taken.
    std::optional<TIPAddr> GetNewIPAddr() const;
    int GetClientNumFromRAWAddr(quint16 board) const; // or -1
    TClient *find(const MacAddress &mac);
    bool isApproved(const MacAddress &mac) const;

    std::vector<TClient> ClientList;

private:
    Result<void> LoadDynamicClients();
    Result<void> LoadApprovedMACs();

    QString m_systemFolder;
    std::vector<MacAddress> m_approved;
};

} // namespace dhcp
