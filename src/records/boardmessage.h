/*
 * Lays out, byte for byte, what tester and boards exchange, with the range-switching values and
 * the firmware footer beside it. A calibration is nested: MCalsParam sits in MdlParam, which is
 * the payload of CalTx. MsgType lays CalTx over the general TNormMsg, so one buffer serves both.
 * Packing to one byte leaves no gaps, so wider fields can lie at odd addresses: copy them by value
 * rather than take a pointer to them. The asserts at the end stop the build when a size or a
 * checked offset moves.
 */
#pragma once

#include "records/fields.h"

// What travels between the tester and its boards.
namespace records {

#pragma pack(push, 1)

// A channel's calibration as its board receives it.
struct MCalsParam {
    i16 VSafeHi, VSafeLo;
    u16 Ratio_Int, Ratio_Frac;
    u16 Ratio1_Int, Ratio1_Frac;
    u16 Ratio2_Int, Ratio2_Frac;
    u16 Ratio3_Int, Ratio3_Frac;
    u16 FinalCyc;
    u8 VGain, AbsTRepAlign, RAttn, brick_safety_count;
    u8 LowCurrentCtrlDelay, Cntl_delay_Count, Add_Relay_Cycle_Time, Spare;
    i32 WkrArea;
    i16 Spare2;
    i16 icOffset3, icSlope3, vcOffset3, vcSlope3, idOffset3, idSlope3, vdOffset3, vdSlope3;
    i16 icOffset2, icSlope2, vcOffset2, vcSlope2, idOffset2, idSlope2, vdOffset2, vdSlope2;
    i16 icOffset1, icSlope1, vcOffset1, vcSlope1, idOffset1, idSlope1, vdOffset1, vdSlope1;
    i16 icOffset, icSlope, vcOffset, vcSlope, idOffset, idSlope, vdOffset, vdSlope;
    u8 MessageType;
    u16 SourceSegment;
    u16 TransferCount;
    u8 SpareA[11];
};

struct MdlParam {
    i16 XicOffset, XicSlope, XidOffset, XidSlope, V_Zero;
    // Brings cal to offset 12, as the five values before it take 10 bytes.
    u8 Spare[2];
    MCalsParam cal;
};

struct CalTx {
    u16 Length;
    // Together with Length, 19 bytes precede Msg, as many as precede ProgBrd.Data in a TNormMsg: 2
    // + 6 + 6 + 2 + 1 + 2.
    u8 Header[17];
    MdlParam Msg;
};

struct TProgBrd {
    Text8<6> DestMAC;
    Text8<6> SourceMAC;
    u16 Len;
    u8 CMD;
    u16 StartAddr;
    u8 Data[1100];
};

struct TNormMsg {
    u16 MsgLen;
    union {
        u8 Msg[2048];
        TProgBrd ProgBrd;
    };
};

// Both members open with a 16-bit length, so it can be read through either. The union has the size
// of TNormMsg, 2050 bytes, while a CalTx fills 147, so sizeof does not tell how long a message is.
union MsgType {
    TNormMsg NormMsg;
    CalTx CalMsg;
};

struct THighSpeedDP {
    u8 Chan, RF1, RF2;
    i32 Unused01;
    u8 Step;
    u8 PairCount;
    u8 Range;
    u32 Rec_Number;
    u8 Unused02[7];
    u64 DPCount;
    u8 Readings[984];
};

// The values at which a board switches its range.
struct AutoRngVals {
    u8 I[8], V[8], P[16], R[16], spr[16];
};

// The end of a firmware image, and the record of BinFooters.dat.
struct TBinFooter {
    Text8<8> Name;
    Text8<32> Comment;
    DateTime TimeDate;
    u32 ChkSum;
    u16 Footer_Version;
    u8 Footer_ptr;
};

#pragma pack(pop)

static_assert(sizeof(MCalsParam) == 116 && offsetof(MCalsParam, WkrArea) == 30);
static_assert(offsetof(MCalsParam, icOffset3) == 36 && offsetof(MCalsParam, MessageType) == 100);
static_assert(offsetof(MCalsParam, SpareA) == 105);
static_assert(sizeof(MdlParam) == 128 && offsetof(MdlParam, cal) == 12);
static_assert(sizeof(CalTx) == 147 && offsetof(CalTx, Msg) == 19);
static_assert(sizeof(TProgBrd) == 1117 && offsetof(TProgBrd, Len) == 12 && offsetof(TProgBrd, CMD) == 14);
static_assert(offsetof(TProgBrd, StartAddr) == 15 && offsetof(TProgBrd, Data) == 17);
static_assert(sizeof(MsgType) == 2050);
static_assert(sizeof(THighSpeedDP) == 1013 && offsetof(THighSpeedDP, Step) == 7);
static_assert(offsetof(THighSpeedDP, Rec_Number) == 10 && offsetof(THighSpeedDP, DPCount) == 21);
static_assert(offsetof(THighSpeedDP, Readings) == 29);
static_assert(sizeof(AutoRngVals) == 64);
static_assert(sizeof(TBinFooter) == 55 && offsetof(TBinFooter, TimeDate) == 40);
static_assert(offsetof(TBinFooter, Footer_ptr) == 54);

} // namespace records
