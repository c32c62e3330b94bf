#pragma once

#include "records/numbers.h"

#include <cstddef>

// A procedure as a board runs it.
namespace records {

// In the high byte of a step's SType, above its control mode.
inline constexpr u16 autoRangeBit = 0x1000;
inline constexpr u16 countsDownBit = 0x2000;
inline constexpr u16 keepsCountersBit = 0x4000; // see keepsCounters()
inline constexpr u16 keepsStepTimeBit = 0x8000;

#pragma pack(push, 1)

struct dlAlgParam {
    u16 SType;
    u16 ILim;
    u16 VLim;
    u32 PLim;
    u32 RLim;
    u16 EndPtr; // where the step's end conditions begin
};

// An end or report condition.
struct dlERParam {
    u8 SType;
    u8 Oper;
    i64 Value;
    u8 SGoto;
    u16 extPos_loopCnt;
    u16 pwrIon;
    u8 Range;
    u16 WorkArea[8];
};

#pragma pack(4)

struct dlAlgParamVB {
    u16 SType;
    u16 ILim;
    u16 VLim;
    u16 Dummy1;
    u32 PLim;
    u32 RLim;
    u16 EndPtr;
    u16 Dummy2;
};

struct dlERParamVB {
    u8 SType;
    u8 Oper;
    u8 DummyX1, DummyX2;
    i64 Value;
    u8 SGoto;
    u8 DummyX3;
    u16 extPos_loopCnt;
    u16 pwrIon;
    u8 Range;
    u8 DummyX4;
    u16 WorkArea[8];
};

#pragma pack(pop)

static_assert(sizeof(dlAlgParam) == 16 && offsetof(dlAlgParam, PLim) == 6);
static_assert(offsetof(dlAlgParam, EndPtr) == 14);
static_assert(sizeof(dlERParam) == 32 && offsetof(dlERParam, SGoto) == 10);
static_assert(offsetof(dlERParam, pwrIon) == 13 && offsetof(dlERParam, WorkArea) == 16);
static_assert(sizeof(dlAlgParamVB) == 20 && offsetof(dlAlgParamVB, PLim) == 8);
static_assert(offsetof(dlAlgParamVB, EndPtr) == 16);
static_assert(sizeof(dlERParamVB) == 36 && offsetof(dlERParamVB, Value) == 4);
static_assert(offsetof(dlERParamVB, SGoto) == 12 && offsetof(dlERParamVB, pwrIon) == 16);
static_assert(offsetof(dlERParamVB, WorkArea) == 20);

} // namespace records
