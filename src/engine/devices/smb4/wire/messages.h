#pragma once

#include "engine/base/neighbours/batteries.h"

#include <QByteArray>

// The datagrams between the engine and an SMB4 server board.
namespace engine::devices::smb4 {

using neighbours::TSMB4ReadData;
using neighbours::TSMB4ReadWriteParams;
using neighbours::TSMB4WriteStat;
using records::TSMB4ClientInfo;
using records::TSMB4PosSettings;
using records::TSMB4ScanData;
using records::TSMB4Setup;

inline constexpr int positionsPerBoard = records::smbPositionsPerBoard;
inline constexpr int maxDatagram = 2048;
inline constexpr int rawScanBytes = sizeof(TSMB4ScanData::RawData);

// Values of msg_dest beside the positions
inline constexpr quint16 serverAddress = 256;
inline constexpr quint16 bootLoaderAddress = 0x8100;

enum class MessageType : quint16 {
    Scan = 2,
    ReadReply = 3,
    WriteReply = 4,
    FirstReceipt = 5, // these carry nothing
    LastReceipt = 7,
    ResendRead = 246,
    StartScan = 247,
    StopScan = 248,
    ScanList = 249,
    Read = 250,
    Write = 251,
    ControlData = 252,
    HardReset = 253,
    SoftReset = 254,
    Ping = 255,
};

#pragma pack(push, 1)

// The head of every datagram; its data follow.
struct TLanMsg {
    quint16 msg_dest;
    MessageType msg_type;
    quint16 data_size;
};

struct TCtrlData {
    quint16 minor_version, major_version;
    records::Text8<8> file_tag;
    records::Text8<16> board_type;
    quint8 Spare[64];
};

#pragma pack(pop)

static_assert(sizeof(TLanMsg) == 6 && sizeof(TCtrlData) == 92);
static_assert(sizeof(TSMB4ReadData) == 276 && sizeof(TSMB4WriteStat) == 18);

// Of TSMB4ReadData and TSMB4WriteStat. A module's own errors are 5 to 155.
namespace RequestStatus {
enum : quint8 {
    Queued = 0,
    Sent = 1,
    Done = 2,
    ReplyCode0 = 10,
    ReplyCode10 = 11,
    Overdue = 20,
    Unanswered = 21,
    QueueFull = 22,
    BadReply = 255,
};
}

// Of Status_Client
namespace ClientStatus {
enum : quint8 { NoScanList = 1, Scanning = 2, ScanningOn = 3, ServerUnreachable = 254, OldData = 255 };
}

constexpr bool isScanning(quint8 clientStatus)
{
    return clientStatus == ClientStatus::Scanning || clientStatus == ClientStatus::ScanningOn;
}

enum class PositionState : quint8 {
    Idle,
    ScanListSent,
    Scanning,
    HeaderListSent,
    ScanListWaiting,
    HeaderScanned,
    ScanStopped,
    ScanStartSent,
};

QString stateText(PositionState state);

// What a reply code makes of a request whose status was `before`.
quint8 statusAfterReply(quint8 code, quint8 before);

struct TSMB4CMD {
    quint16 Position = serverAddress;
    MessageType CMD = MessageType::Ping;
    QByteArray Data;
};

TSMB4CMD scanListCommand(int position, const TSMB4PosSettings &list);
TSMB4CMD readCommand(int position, const TSMB4ReadWriteParams &read);
TSMB4CMD writeCommand(int position, const TSMB4ReadWriteParams &write);
QByteArray datagramOf(const TSMB4CMD &command);

} // namespace engine::devices::smb4
