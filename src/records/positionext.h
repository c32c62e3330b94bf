#pragma once

#include "records/fields.h"

// What changes while a test runs: the record of PositionEXT.dat.
namespace records {

#pragma pack(push, 1)

struct PositionDataExt {
    Text8<25> ProcName;
    Text8<80> ProcDesc;
    u16 EV_FRA_ReportType;
    double EV_FRA_ReportInterval;
    double EV_FRA_LastReport;
    float GlobalAuxVal;
    float ParallelR;
    i64 ParallelR_amp_ticks;
    i64 ParallelR_watt_ticks;
    u32 ParallelR_LastT;
    u16 ParallelR_LastV;
    float VarF[15];
    float VDivHiR, VDivLoR;
    u8 Assignments; // the count of the RunningStep's AssignedVariables that VarF includes
    i64 EV_ReleaseTime;
    u8 EV_ReleasedStep;
    u8 Spare[25];
};

#pragma pack(4)

struct VBPositionDataExt {
    Text16<25> ProcName;
    Text16<80> ProcDesc;
    u16 EV_FRA_ReportType;
    double EV_FRA_ReportInterval;
    double EV_FRA_LastReport;
    float GlobalAuxVal;
    float ParallelR;
    i64 ParallelR_amp_ticks;
    i64 ParallelR_watt_ticks;
    u32 ParallelR_LastT;
    u16 ParallelR_LastV;
    float VarF[15];
    float VDivHiR, VDivLoR;
    i64 EV_ReleaseTime; // test time at which its chamber let it go on from that step
    u8 EV_ReleasedStep; // from 1; 0: none
    u8 Spare[27];
};

#pragma pack(pop)

static_assert(sizeof(PositionDataExt) == 256 && offsetof(PositionDataExt, EV_FRA_ReportType) == 105);
static_assert(offsetof(PositionDataExt, GlobalAuxVal) == 123);
static_assert(offsetof(PositionDataExt, ParallelR_LastV) == 151 && offsetof(PositionDataExt, VarF) == 153);
static_assert(offsetof(PositionDataExt, VDivHiR) == 213);
static_assert(sizeof(VBPositionDataExt) == 364 && offsetof(VBPositionDataExt, EV_FRA_ReportType) == 210);
static_assert(offsetof(VBPositionDataExt, GlobalAuxVal) == 228);
static_assert(offsetof(VBPositionDataExt, ParallelR_LastV) == 256);
static_assert(offsetof(VBPositionDataExt, VarF) == 260 && offsetof(VBPositionDataExt, VDivHiR) == 320);

} // namespace records
