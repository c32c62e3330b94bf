#pragma once

#include "records/numbers.h"

#include <QString>
#include <array>
#include <cstddef>

// What the DHCP server TvkIP tells the engine about the devices that it knows.
namespace records {

inline constexpr char ipServerLockName[] = "TvkIP_MUTEX";
inline constexpr char ipRequestName[] = "TrevikIPMessage";
inline constexpr char ipClientBlockName[] = "Trevik_IP_Client"; // one TClient: the answer

enum class IpRequest : int {
    ReloadFixedAddresses = 0, // with 1
    Count = 1,                // into TransactionID
    ByIndex = 2,
    ByBoardAddress = 3,
    Stop = 0x53544F50, // with ipStopConfirmation
};
inline constexpr int ipStopConfirmation = 0x504F5453;

enum class ClientKind : u16 {
    ThisComputer = 0,
    ChannelController = 10,
    AuxController = 20,
    SmbController = 30,
    FraFixed = 40,
    FraDhcp = 41,
    Mux8 = 42,
    FanController = 43,
    NextFanController = 44,
    Mux32 = 45,
    Chambers = 60,
    GpibConverter = 70,
    CanController = 80,
    Plc = 90,
    TdkSupply = 100,
    AgilentSupply = 101,
    CellBalancer = 200,
    TecnologicComputer = 1000,
    OtherComputer = 1001,
    Approved = 2000, // by the laboratory
};

using MacAddress = std::array<u8, 6>;

inline QString macText(const MacAddress &mac) // "02-AB-00-00-2A-05"
{
    return QByteArray(reinterpret_cast<const char *>(mac.data()), qsizetype(mac.size())).toHex('-').toUpper();
}

#pragma pack(push, 1)

struct TClient {
    u32 TransactionID;
    std::array<u8, 4> ClientIPAddr; // in the order of the dotted form; zeros: none
    MacAddress ClientMACAddr;
    u8 FixedIP;
    u16 ClientRAWAddr; // its board address
    ClientKind ClientType;
};

#pragma pack(pop)

static_assert(sizeof(TClient) == 19 && offsetof(TClient, ClientRAWAddr) == 15);

} // namespace records
