#pragma once

#include "records/fields.h"
#include "records/startkind.h"

// What the front end hands over to start a test.
namespace records {

#pragma pack(push, 1)

struct TStartTestParams {
    i16 subChNr; // -1: all selected channels
    StartKind StartOption;
    Text16<256> subName;
    Text16<256> TName; // the data file's name without its extension
    Text16<256> PName; // the procedure file, with its extension
    i16 StartCycle;
    i16 TotCycles;
    float Crate;
    float Mass;
    i16 UseSpecCap;
    i16 ChamberNum;
    u8 VGain;
    u8 Lost2ndBoardsFlags;
    i16 AbsTRepAlign;
    Text16<256> RegimeName;
    Text16<256> RegimeProcName;
    float ParallelR;
    float VDivHiR;
    float VDivLoR;
    i16 CANpos;
    Text16<256> CANprof;
    Text16<256> TestComment;
};

#pragma pack(4)

struct TAdvancedStartData {
    WordBool AdvStart;
    i16 AdvChannel;
    WordBool AppendToArchive;
    WordBool UseSMBRefresh;
    double TestTime; // s
    double StepTime; // s
    i16 Step;        // from 1
    i32 Cycle;
    i32 Loops[5];    // element 0 is not used
    double Capacity; // Ah
    float Energy;    // Wh
    u8 Range;        // 0: automatic
    u8 StepTypeIndex;
    i32 SelectedRecord;
    WordBool JumpStart;
    WordBool AddShelfTime;
    u8 Spare[4];
};

// Blanks while the channel has no regime pending.
struct TRegimeSlot {
    TInfoString RegimeEntryName;
    TFileNameString RegimeDataName;
};

#pragma pack(pop)

static_assert(sizeof(TStartTestParams) == 3622 && offsetof(TStartTestParams, TName) == 516);
static_assert(offsetof(TStartTestParams, StartCycle) == 1540 && offsetof(TStartTestParams, VGain) == 1556);
static_assert(offsetof(TStartTestParams, RegimeName) == 1560);
static_assert(offsetof(TStartTestParams, ParallelR) == 2584 && offsetof(TStartTestParams, CANprof) == 2598);
static_assert(offsetof(TStartTestParams, TestComment) == 3110);
static_assert(sizeof(TAdvancedStartData) == 80 && offsetof(TAdvancedStartData, Step) == 24);
static_assert(offsetof(TAdvancedStartData, Cycle) == 28 && offsetof(TAdvancedStartData, Capacity) == 52);
static_assert(offsetof(TAdvancedStartData, Range) == 64);
static_assert(offsetof(TAdvancedStartData, SelectedRecord) == 68);
static_assert(offsetof(TAdvancedStartData, JumpStart) == 72);
static_assert(sizeof(TRegimeSlot) == 1048);

} // namespace records
