#pragma once

#include "records/fields.h"
#include "records/remote/message.h"

// The payloads of group 7: the smart battery of a channel.
namespace records::remote {

inline constexpr u8 smartBatteryAddress = 0x16;
inline constexpr u8 plainI2cOption = 0x80; // in `BusType` of a generic read or write

#pragma pack(push, 1)

struct TSMBInfoStatus {
    u8 SBbrd, SBPos, SBType;
    u8 ServerVersionMajor, ServerVersionMinor, ClientVersionMajor, ClientVersionMinor;
    u8 DLLVersionMajor, DLLVersionMinor;
    u16 DLLCompileNum;
    Text8<50> DLLversionString, DLLName;
    u32 SecsLastRead, SecsLastHeader; // of the older boards in milliseconds
    u8 Status;
    u16 BusVolt;     // mV
    i16 Temperature; // 0.1 degrees Celsius
};

struct TAsSMBScanField {
    u8 dev_addrs, reg_addrs;
    u8 Offset; // in the raw data
    u8 Len;
};

// The answer to a request with `Len` 1. To any other the fields come without `dev_addrs`.
struct TAsSMBScanList {
    u8 NumOfRegs;
    std::array<TAsSMBScanField, 64> Fields;
};

struct TAsSMBWriteBytes {
    u8 reg_addrs, NumOfBytes;
    std::array<u8, 60> Data;
};

struct TAsSMBGenericRead {
    u8 BusAddr, StartDataAddr, EndDataAddr, NumOfBytes, BusType, CheckSum;
};

struct TAsSMBGenericWrite {
    u8 BusAddr, StartDataAddr, EndDataAddr, NumOfBytes, BusType, CheckSum;
    std::array<u8, 256> Data;
};

struct TAsSMBGenericReadData {
    u8 ClientStatus;
    u16 NumOfBytes;
    std::array<u8, 256> Data;
};

// What an SMB4 position answers in its place to a request with `Len` 1 and the byte 1.
struct TAsSMBTimedReadData {
    i64 RequestTime_us, ReplyTime_us;
    u8 RequestSize;
    TAsSMBGenericReadData Read;
};

struct TAsSMBPosSetup {
    u8 BusType, DeviceAddr;
    u16 ClockFreqDivisor;
    float BusLogicV;
    u16 AccessDelay;
    u8 PctOfMax, PctOfMaxHdr;
};

struct TSMBScanListEntry {
    u8 Index, reg_addrs, Len, data_type;
    u16 ErrorVal;
    Text8<25> Designator;
    u16 FormatType;
    u8 dev_addrs;
};

#pragma pack(pop)

static_assert(sizeof(TSMBInfoStatus) == 124 && offsetof(TSMBInfoStatus, SecsLastRead) == 111);
static_assert(sizeof(TAsSMBScanList) == 257 && sizeof(TAsSMBWriteBytes) == 62);
static_assert(sizeof(TAsSMBGenericRead) == 6 && sizeof(TAsSMBGenericWrite) == 262);
static_assert(sizeof(TAsSMBGenericReadData) == 259 && sizeof(TAsSMBTimedReadData) == 276);
static_assert(sizeof(TAsSMBPosSetup) == 12 && offsetof(TAsSMBPosSetup, AccessDelay) == 8);
static_assert(sizeof(TSMBScanListEntry) == 34 && offsetof(TSMBScanListEntry, FormatType) == 31);

} // namespace records::remote
