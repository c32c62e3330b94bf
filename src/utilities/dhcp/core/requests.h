#pragma once

#include "records/devices/ipclient.h"
#include "utilities/dhcp/core/clienttable.h"

#include <functional>

namespace dhcp {

#pragma pack(push, 1)

// As it is on the wire, numbers with their high byte first.
struct TDHCP {
    quint8 MessageType; // 1 asks, 2 answers
    quint8 HWType, HWAddrLen, Hops;
    quint32 TransactionID;
    quint16 SecsElapsed, BootPFlags;
    TIPAddr ClientIPAddr, YourIPAddr, NextServerIPAddr, GatewayIPAddr;
    MacAddress ClientMACAddr;
    std::array<quint8, 202> Padding;
    std::array<quint8, 4> MagicCookie;
    std::array<quint8, 3> OptionA; // the kind of message
    std::array<quint8, 576> Options;
};

#pragma pack(pop)

static_assert(sizeof(TDHCP) == 819 && offsetof(TDHCP, OptionA) == 240);

struct ServerAddress {
    TIPAddr MyIPaddr{}, SubNet{};
};

struct Handled {
    std::optional<TClient> assigned; // it has just been given its address
    QString problem;                 // for the operator
};

// Serves the tester's own devices and those that the laboratory has approved, and nobody else.
Handled ManageDHCPRequest(ClientTable &clients, const ServerAddress &server, const TDHCP &request,
                          const std::function<void(QByteArrayView reply)> &send);

} // namespace dhcp
