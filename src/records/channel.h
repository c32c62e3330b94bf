/*
 * Describes channels and boards in two binary layouts. The first group of records is packed to one
 * byte and holds text in 8-bit units; the TVB records hold the same data aligned to at most four
 * bytes, with 16-bit text. Their offsets differ, so a record passes from one layout to the other
 * field by field, not as a block of bytes. CdParm alone is shared, and can be copied whole. A
 * change to a field must be made in both layouts, and the asserts at the end show whether sizes
 * and checked offsets still hold.
 */
#pragma once

#include "records/fields.h"

// What a channel and its board are: the records of chData.cfg, Ext.cfg, brd.cfg and their like.
namespace records {

#pragma pack(push, 1)

// One direction of a channel, charge or discharge. The same in both layouts.
struct CdParm {
    float Imax;
    float Ilim;
    float IoutSlope4, IoutOffset4;
    float Islope3, Ioffset3;
    float Islope2, Ioffset2;
    float Islope1, Ioffset1;
    float Islope, Ioffset;
    float Vsafe;
    float IoutSlope3, IoutOffset3;
    float IoutSlope2, IoutOffset2;
    float IoutSlope1, IoutOffset1;
    float Vslope, Voffset;
    u16 Ratio_Int3, Ratio_Frac3;
    u16 Ratio_Int2, Ratio_Frac2;
    u16 Ratio_Int1, Ratio_Frac1;
    u16 Ratio_Int, Ratio_Frac;
    float Plim;
    double Ratio1, Ratio2, Ratio3, Ratio4; // Imax over the full scale of each range
    float PmaxBr;
    float Vps;
    // As an auxiliary input it counts from 1 over all boards, and 0 means none. As a temperature,
    // 450 stands for 45.0 degrees.
    i16 TempMaxChanTemp; // charge side: the auxiliary input; discharge side: tenths of a degree
    u8 LowCurrentCtrlDelay;
    u8 R1UsefulPct;
    // On the charge side, inputsOfLimits takes this as the input that is recorded in place of a
    // chamber's temperature; 0 is none.
    i16 GlobalAuxMonChan;
    u8 Add_Relay_Cycle_Time;
    u8 Spare[9];
};

struct ChParm {
    i16 number;
    CdParm chg;
    CdParm dis;
    float minV;
    float maxV;
};

struct BrdTypeStruct {
    u8 brdType;
    u8 brkType;
    // A value of 7 means eight channels, so a loop over them includes this value. A board without
    // channels cannot be expressed, as 0 already means one.
    u8 activeChan; // the number of channels less one
    u16 minorTic;
    u8 ad_speed;
    Text8<8> SpecialDevice;
    u32 ACimpInProgress;
    Text8<4> BrdVersion;
    u8 SWFlags;
    u16 FirstChanOnBrd;
    u8 PowerFailFlag, Flags, DoorInterLockFlag, SpecialRange, RAttn;
    u16 SpareA;
    u16 LastERsetPos;
    u16 Dummy;
    u32 LastERsetTime;
    u8 PWR_OFF_USER, CHG_CD_USER, ISO_CONN_USER;
    u16 DL_lost_heartbeat;
    u8 Spare[19];
};

struct ExtParam {
    i16 mode;
    float ECCmax, ELCmax, eccslope, eccoffset, ELCslope, ELCoffset;
    Text8<18> Idt, Vdt, extdt;
    u16 Flags;
    float EPCslope, EPCoffset, D3, D4;
    WordBool SlowChannel;
    float ECCmaxV, ECCminV, ELCmaxV, ELCminV;
    Text8<14> Spare;
    float ticsPerMin;
    i16 BrdNr;
    i16 BrdPos;
};

// For each of a channel's software digital lines: board × 32 + line, or 65535 for none.
struct TSWDigXref {
    u16 DigOut[8];
    u16 DigIN[8];
};

struct TMaintDigIO {
    u8 Dig_Out[32];
    u8 MaintBM[32];
};

#pragma pack(4)

struct TVBChParm {
    i16 number;
    // CdParm was declared under one-byte packing and keeps an alignment of 1, so the compiler
    // would put chg at offset 2. This field moves it to 4.
    u16 Padding;
    CdParm chg;
    CdParm dis;
    float minV;
    float maxV;
};

struct TVBBrdTypeStruct {
    u8 brdType;
    u8 brkType;
    u8 activeChan;
    u16 minorTic;
    u8 ad_speed;
    // Text has no alignment of its own here: it follows ad_speed directly at offset 7 and ends at
    // 23. The compiler then adds one byte to bring ACimpInProgress to 24.
    Text16<8> SpecialDevice;
    u32 ACimpInProgress;
    Text16<4> BrdVersion;
    u8 SWFlags;
    u16 FirstChanOnBrd;
    u8 PowerFailFlag, Flags, DoorInterLockFlag, SpecialRange, RAttn;
    u16 SpareA;
    u16 LastERsetPos;
    u16 Dummy;
    u32 LastERsetTime;
    u8 PWR_OFF_USER, CHG_CD_USER, ISO_CONN_USER;
    u16 DL_lost_heartbeat;
    // Three bytes longer than in BrdTypeStruct. It runs from 62 to the end at 84, a multiple of
    // four, so no hidden bytes follow it.
    u8 Spare[22];
};

struct TVBExtParam {
    i16 mode;
    float ECCmax, ELCmax, eccslope, eccoffset, ELCslope, ELCoffset;
    // Each text takes 36 bytes instead of 18, which puts Flags at 28 + 3 × 36 = 136, against 80 in
    // ExtParam.
    Text16<18> Idt, Vdt, extdt;
    u16 Flags;
    float EPCslope, EPCoffset, D3, D4;
    WordBool SlowChannel;
    float ECCmaxV, ECCminV, ELCmaxV, ELCminV;
    Text16<14> Spare;
    float ticsPerMin;
    i16 BrdNr;
    i16 BrdPos;
};

// Two hidden bytes follow NumBlocked, which makes 12 bytes. combCh.cfg holds the 10 bytes of
// StoredCombChan instead, so this struct cannot be read from the file or written to it as it
// stands.
struct TCombChan {
    // With 2 in the record of channel 4, channels 5 and 6 are taken over.
    i16 NumBlocked; // the following channels that this one has taken over
    float chgImax;
    float disImax;
};

// The channel parameters as they were before a voltage divider scaled them.
struct TVoltDivSpec {
    float Values[10];
};

#pragma pack(pop)

static_assert(sizeof(CdParm) == 160 && offsetof(CdParm, Islope) == 40 && offsetof(CdParm, IoutSlope3) == 52);
static_assert(offsetof(CdParm, Vslope) == 76 && offsetof(CdParm, Ratio_Int3) == 84);
static_assert(offsetof(CdParm, Ratio_Int) == 96 && offsetof(CdParm, Ratio1) == 104);
static_assert(offsetof(CdParm, Ratio4) == 128 && offsetof(CdParm, R1UsefulPct) == 147);
static_assert(sizeof(ChParm) == 330 && offsetof(ChParm, chg) == 2 && offsetof(ChParm, dis) == 162);
static_assert(offsetof(ChParm, minV) == 322);
static_assert(sizeof(TVBChParm) == 332 && offsetof(TVBChParm, chg) == 4 && offsetof(TVBChParm, dis) == 164);
static_assert(offsetof(TVBChParm, minV) == 324);
static_assert(sizeof(BrdTypeStruct) == 64 && offsetof(BrdTypeStruct, minorTic) == 3);
static_assert(offsetof(BrdTypeStruct, SpecialDevice) == 6 && offsetof(BrdTypeStruct, ACimpInProgress) == 14);
static_assert(offsetof(BrdTypeStruct, SWFlags) == 22 && offsetof(BrdTypeStruct, PowerFailFlag) == 25);
static_assert(offsetof(BrdTypeStruct, SpareA) == 30 && offsetof(BrdTypeStruct, LastERsetTime) == 36);
static_assert(offsetof(BrdTypeStruct, DL_lost_heartbeat) == 43);
static_assert(sizeof(TVBBrdTypeStruct) == 84 && offsetof(TVBBrdTypeStruct, minorTic) == 4);
static_assert(offsetof(TVBBrdTypeStruct, SpecialDevice) == 7);
static_assert(offsetof(TVBBrdTypeStruct, ACimpInProgress) == 24 && offsetof(TVBBrdTypeStruct, SWFlags) == 36);
static_assert(offsetof(TVBBrdTypeStruct, PowerFailFlag) == 40 && offsetof(TVBBrdTypeStruct, SpareA) == 46);
static_assert(offsetof(TVBBrdTypeStruct, LastERsetTime) == 52);
static_assert(offsetof(TVBBrdTypeStruct, DL_lost_heartbeat) == 60);
static_assert(sizeof(ExtParam) == 138 && offsetof(ExtParam, Idt) == 26 && offsetof(ExtParam, Flags) == 80);
static_assert(offsetof(ExtParam, SlowChannel) == 98 && offsetof(ExtParam, ECCmaxV) == 100);
static_assert(offsetof(ExtParam, ticsPerMin) == 130 && offsetof(ExtParam, BrdNr) == 134);
static_assert(sizeof(TVBExtParam) == 212 && offsetof(TVBExtParam, Idt) == 28);
static_assert(offsetof(TVBExtParam, Flags) == 136 && offsetof(TVBExtParam, SlowChannel) == 156);
static_assert(offsetof(TVBExtParam, ECCmaxV) == 160 && offsetof(TVBExtParam, ticsPerMin) == 204);
static_assert(offsetof(TVBExtParam, BrdNr) == 208);
static_assert(sizeof(TSWDigXref) == 32);
static_assert(sizeof(TMaintDigIO) == 64);
static_assert(sizeof(TCombChan) == 12 && offsetof(TCombChan, chgImax) == 4);
static_assert(sizeof(TVoltDivSpec) == 40);

} // namespace records
