#pragma once

#include "records/numbers.h"

#include <cstddef>

// One channel at one moment: as its board reports it, as the data file keeps it, as the front end holds it.
namespace records {

inline constexpr u8 modeCodeMask = 0x1F; // of RF1
inline constexpr u8 extensionChunkBit =
    0x40;                                   // of RF1 in a data file: this record continues the one before it
inline constexpr u8 hasExtensionBit = 0x80; // of RF1 in a data file: extension chunks follow

#pragma pack(push, 1)

union Taux_data {
    u16 AsWords[48];
    u8 AsBytes[96];
    char AsChars[96];
    i16 AsSmallint[48];
};

struct chInfoType {
    u8 Chan;
    u8 RF1;
    u8 RF2;
    i32 cycle;
    u8 Step; // from 0
    u16 current;
    u16 voltage;
    u8 status;
    u64 test_time; // the times count ticks of the board
    u64 step_time;
    i64 amp_ticks;
    u64 watt_ticks; // the energy counters have 80 bits, with the EXT_ words on top
    u64 hc_time;
    u64 hc_amp_ticks;
    u64 hc_watt_ticks;
    Taux_data aux_data;
    i16 loopcount[4];
    u8 lastType;
    u64 Lhc_time;
    u64 Lhc_amp_ticks;
    u64 Lhc_watt_ticks;
    u64 Prev_Time;
    u64 Prev_AmpH;
    u64 Prev_Watt;
    i32 Rec_Number;
    u8 MRBstate; // bits 0x33 give the current range
    u8 MRBrequest;
    i32 Mcurrent;
    u16 Last_DP_Current;
    u8 Flags1;
    u8 HiChByte;
    u8 GOTO_byte1;
    u8 GOTO_byte2;
    u16 EXT_WATT_TICKS;
    u16 EXT_HC_WATT_TICKS;
    u16 EXT_LAST_HC_WATT;
    u16 EXT_PREV_WATT;
    u8 SpareX[4];
    i16 EV_Temp;
    i16 EV_Hum;
    u8 SpareByte;
    char Tag;
};

struct dtType {
    DateTime dt;
    chInfoType chInfo;
};

#pragma pack(4)

struct VBchInfoType {
    u8 Chan;
    u8 RF1;
    u8 RF2;
    u8 LastFlow; // the mode of the last charge or discharge up to here, 0 without one; no board reports it
    i32 cycle;
    u8 Step;
    u8 Dummy2;
    u16 current;
    u16 voltage;
    u8 status;
    u8 Dummy3;
    i64 test_time;
    i64 step_time;
    i64 amp_ticks;
    i64 watt_ticks;
    u64 hc_time;
    i64 hc_amp_ticks;
    i64 hc_watt_ticks;
    Taux_data aux_data;
    i16 loopcount[4];
    u8 lastType;
    u8 Dummy4, Dummy5, Dummy6;
    u64 Lhc_time;
    i64 Lhc_amp_ticks;
    i64 Lhc_watt_ticks;
    i64 Prev_Time;
    i64 Prev_AmpH;
    i64 Prev_Watt;
    i32 Rec_Number;
    u8 MRBstate;
    u8 MRBrequest;
    u8 Dummy7, Dummy8;
    i32 Mcurrent;
    u16 Last_DP_Current;
    u8 Flags1;
    u8 HiChByte;
    u8 GOTO_byte1;
    u8 GOTO_byte2;
    u16 EXT_WATT_TICKS;
    u16 EXT_HC_WATT_TICKS;
    u16 EXT_LAST_HC_WATT;
    u16 EXT_PREV_WATT;
    u16 SpareY;
    u8 SpareX[4];
    i16 EV_Temp;
    i16 EV_Hum;
    u8 SpareByte;
    char Tag;
    u16 SpareZ;
};

#pragma pack(pop)

static_assert(sizeof(chInfoType) == 256 && offsetof(chInfoType, cycle) == 3);
static_assert(offsetof(chInfoType, Step) == 7 && offsetof(chInfoType, current) == 8);
static_assert(offsetof(chInfoType, voltage) == 10 && offsetof(chInfoType, status) == 12);
static_assert(offsetof(chInfoType, test_time) == 13 && offsetof(chInfoType, amp_ticks) == 29);
static_assert(offsetof(chInfoType, hc_time) == 45 && offsetof(chInfoType, aux_data) == 69);
static_assert(offsetof(chInfoType, loopcount) == 165 && offsetof(chInfoType, lastType) == 173);
static_assert(offsetof(chInfoType, Lhc_time) == 174 && offsetof(chInfoType, Prev_Time) == 198);
static_assert(offsetof(chInfoType, Rec_Number) == 222 && offsetof(chInfoType, MRBstate) == 226);
static_assert(offsetof(chInfoType, Mcurrent) == 228 && offsetof(chInfoType, Flags1) == 234);
static_assert(offsetof(chInfoType, EXT_WATT_TICKS) == 238 && offsetof(chInfoType, SpareX) == 246);
static_assert(offsetof(chInfoType, EV_Temp) == 250 && offsetof(chInfoType, Tag) == 255);
static_assert(sizeof(dtType) == 264 && offsetof(dtType, chInfo) == 8);
static_assert(sizeof(VBchInfoType) == 268 && offsetof(VBchInfoType, cycle) == 4);
static_assert(offsetof(VBchInfoType, Step) == 8 && offsetof(VBchInfoType, current) == 10);
static_assert(offsetof(VBchInfoType, status) == 14 && offsetof(VBchInfoType, test_time) == 16);
static_assert(offsetof(VBchInfoType, aux_data) == 72 && offsetof(VBchInfoType, loopcount) == 168);
static_assert(offsetof(VBchInfoType, Lhc_time) == 180 && offsetof(VBchInfoType, Prev_Time) == 204);
static_assert(offsetof(VBchInfoType, Rec_Number) == 228 && offsetof(VBchInfoType, Mcurrent) == 236);
static_assert(offsetof(VBchInfoType, Flags1) == 242 && offsetof(VBchInfoType, EXT_WATT_TICKS) == 246);
static_assert(offsetof(VBchInfoType, SpareX) == 256 && offsetof(VBchInfoType, EV_Temp) == 260);
static_assert(offsetof(VBchInfoType, Tag) == 265);

// The current range 1 to 4 of a status record's MRBstate.
constexpr int currentRangeOf(u8 MRBstate)
{
    switch (MRBstate & 0x33) {
    case 0x33:
        return 1;
    case 0x22:
        return 2;
    case 0x11:
        return 3;
    default:
        return 4;
    }
}

} // namespace records
