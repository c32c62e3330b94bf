#pragma once

#include "records/boardmessage.h"

namespace records {

#pragma pack(push, 1)

struct TMemoryStatus {
    u32 Length;
    u32 MemoryLoad; // per cent
    u64 TotalPhys, AvailPhys;
    u64 TotalPageFile, AvailPageFile;
    u64 TotalVirtual, AvailVirtual, AvailExtendedVirtual;
};

// The test information block: the state of the tester and its PC, stored with every section of a data file.
struct TDebugData {
    i32 BlockVersion;
    DateTime FillTime;
    u32 FrontEndVersion;
    u32 EngineVersion;
    DateTime FrontEndBuildTime;
    DateTime EngineBuildTime;
    TBinFooter Cntl8Footer, Ctl32Footer, Cn256Footer, R950Footer, AIFooter, SMBFooter;
    u32 PlatformId, MajorVersion, MinorVersion, BuildNumber;
    Text8<25> ServicePack;
    u64 DiskAvailable, DiskTotal, DiskFree;
    TMemoryStatus Memory;
    u32 PerfCounterHistory[10][3]; // the oldest first
    char DecimalSeparator;
    Text8<50> AdapterDescription;
    float ReplyInterval; // s, of the channel's board
    u8 SMBStatusBytes[5];
    u16 SMBStatusWords[2];
};

#pragma pack(pop)

static_assert(sizeof(TDebugData) == 679 && offsetof(TDebugData, Cntl8Footer) == 36);
static_assert(offsetof(TDebugData, PlatformId) == 366 && offsetof(TDebugData, DiskAvailable) == 407);
static_assert(offsetof(TDebugData, Memory) == 431 && offsetof(TDebugData, PerfCounterHistory) == 495);
static_assert(offsetof(TDebugData, DecimalSeparator) == 615 && offsetof(TDebugData, ReplyInterval) == 666);

} // namespace records
