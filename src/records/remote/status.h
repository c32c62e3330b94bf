#pragma once

#include "records/fields.h"
#include "records/remote/message.h"

// The payloads of groups 3 and 4: what a channel can do and what it is doing.
// A request for a range of channels is answered with one entry for each, and `Len` counts them.
namespace records::remote {

inline constexpr int maxSpecsInRange = 10;
inline constexpr int maxBulkInRange = 48;
inline constexpr int variableCount = 15;

using AuxUnit = Text8<4>;

#pragma pack(push, 1)

struct TChannelSpec {
    float TickSpeed; // s
    float Vmax, Vmin, VSafeMax, VSafeMin;
    float IR4Chg, IR3Chg, IR2Chg, IR1Chg;
    float IR4Dis, IR3Dis, IR2Dis, IR1Dis;
    float ISafeChg, ISafeDis, PBatSafeChg, PBatSafeDis, PChanSafeChg, PChanSafeDis, PSVChg, PSVDis;
};

// 0 where no calibration is known.
struct TCalDates {
    UnixTime VChg, VDis;
    UnixTime IChgR4, IDisR4, IChgR3, IDisR3, IChgR2, IDisR2, IChgR1, IDisR1;
};

struct TChannelStatus01 {
    u8 RF1, RF2;
    u16 Stat;
};

struct TTestNameAndComments {
    Text8<25> TestName;
    Text8<80> Comment;
    Text8<25> ProcName;
    Text8<80> ProcDesc;
};

struct TAsChannelStatus {
    u8 RF1, RF2;
    u16 Stat;
    u32 RecNum, Cycle;
    u16 Step;
    float TestTime, StepTime, Capacity, Energy, Current, Voltage;
    UnixTime TesterTime;
};

struct TAsChannelVARS {
    u32 GlobFlags;
    float VARs[variableCount];
};

struct TAsChannelVARSNextGen {
    u64 GlobFlags;
    float VARs[50];
};

struct TAsEndStatus {
    u16 NumOfEnds;
    u16 EndNum; // which of them ended the test, from 1
};

struct TAsFunctionStatus {
    u8 StepNo, StepType;
    u8 Option; // 1: the step's set point comes from outside
};

struct TBulkInfo {
    u8 RF1, RF2;
    u16 Stat;
    float Voltage, Current, TestTime, Aux0;
    float VARs[variableCount];
};

struct TAsRemainingLoopCount {
    u16 Loop1, Loop2, Loop3, Loop4;
};

#pragma pack(pop)

static_assert(sizeof(TChannelSpec) == 84 && sizeof(TCalDates) == 80 && sizeof(TChannelStatus01) == 4);
static_assert(sizeof(TTestNameAndComments) == 210 && offsetof(TTestNameAndComments, ProcName) == 105);
static_assert(sizeof(TAsChannelStatus) == 46 && offsetof(TAsChannelStatus, TestTime) == 14);
static_assert(sizeof(TAsChannelVARS) == 64 && sizeof(TAsChannelVARSNextGen) == 208);
static_assert(sizeof(TAsEndStatus) == 4 && sizeof(TAsFunctionStatus) == 3);
static_assert(sizeof(TBulkInfo) * maxBulkInRange == payloadSize && sizeof(TAsRemainingLoopCount) == 8);

} // namespace records::remote
