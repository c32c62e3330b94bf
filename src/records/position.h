#pragma once

#include "records/channelstate.h"
#include "records/fields.h"

// What runs on a channel: the record of Position.dat.
namespace records {

#pragma pack(push, 1)

struct PositionData {
    u16 EVchamber;
    u16 initCycle;
    u8 Dummy05;
    u16 EndCycle;
    Text8<12> Dref;
    u16 SubLvl;
    float Vrate;
    float Rrate;
    FilePointer HdrPtr;
    i32 WFStartPtr;
    float Mass;
    i32 AddInitInfo;
    i32 AdvVar00;
    i32 AdvVar01;
    u16 RegimePos;
    u16 smtbat; // 1 once the end of its procedure has been dealt with
    Text8<12> test;
    Text8<60> testDef;
    Text8<10> datestart;
    ChannelState Stat;
    u8 SMRFlag;
    u8 StSubFlag;
    u8 SMBbrd;
    u8 SMBpos;
    u16 CANpos;
    Text8<2> typeX;
    u8 spare14;
    float Value;
    i32 ID;
    float Volume, Area, Erate, Irate;
    u8 PresetData;
    u8 VGain;
    Text8<38> LongDref;
    float Prate;
    Text8<2> limtype;
    float limvalue;
    Text8<30> ends;
    Text8<13> recint;
    float vint, iInt;
    u8 AbsTRepAlign, WFReturnStep, Flags, SmartBatteryFlags, PendingEScode, PendingFlags;
    u16 LastGoodVoltage;
    float CrateVal;
    float WaveformBlock, Spare19;
    TFileNameString DataFileName;
    TInfoString TestComment;
    TInfoString ProcName;
    TInfoString ProcComment;
    u8 Spare20[176];
};

#pragma pack(4)

struct VBPositionData {
    u16 EVchamber;
    u16 initCycle;
    u8 Dummy05;
    u16 EndCycle;
    Text16<12> Dref;
    u16 SubLvl;
    float Vrate;
    float Rrate;
    FilePointer HdrPtr;
    i32 WFStartPtr;
    float Mass;
    i32 AddInitInfo;
    i32 AdvVar00;
    i32 AdvVar01;
    u16 RegimePos;
    u16 smtbat;
    Text16<12> test;
    Text16<60> testDef;
    Text16<10> datestart;
    ChannelState Stat;
    u8 SMRFlag;
    u8 StSubFlag;
    u8 SMBbrd;
    u8 SMBpos;
    u16 CANpos;
    Text16<2> typeX;
    u8 spare14;
    float Value;
    i32 ID;
    float Volume, Area, Erate, Irate;
    u8 PresetData;
    u8 VGain;
    Text16<38> LongDref;
    float Prate;
    Text16<2> limtype;
    float limvalue;
    Text16<30> ends;
    Text16<13> recint;
    float vint, iInt;
    u8 AbsTRepAlign, WFReturnStep, Flags, SmartBatteryFlags, PendingEScode, PendingFlags;
    u16 LastGoodVoltage;
    float CrateVal;
    float WaveformBlock, Spare19;
    TFileNameString DataFileName;
    TInfoString TestComment;
    TInfoString ProcName;
    TInfoString ProcComment;
    u8 Spare[1216];
};

#pragma pack(pop)

static_assert(sizeof(PositionData) == 2551 && offsetof(PositionData, EndCycle) == 5);
static_assert(offsetof(PositionData, SubLvl) == 19 && offsetof(PositionData, HdrPtr) == 29);
static_assert(offsetof(PositionData, RegimePos) == 53 && offsetof(PositionData, Stat) == 139);
static_assert(offsetof(PositionData, CANpos) == 145 && offsetof(PositionData, Value) == 150);
static_assert(offsetof(PositionData, PresetData) == 174 && offsetof(PositionData, Prate) == 214);
static_assert(offsetof(PositionData, limvalue) == 220 && offsetof(PositionData, vint) == 267);
static_assert(offsetof(PositionData, AbsTRepAlign) == 275 && offsetof(PositionData, CrateVal) == 283);
static_assert(offsetof(PositionData, DataFileName) == 295 && offsetof(PositionData, ProcName) == 1343);
static_assert(offsetof(PositionData, Spare20) == 2375);
static_assert(sizeof(VBPositionData) == 3780 && offsetof(VBPositionData, EndCycle) == 6);
static_assert(offsetof(VBPositionData, SubLvl) == 32 && offsetof(VBPositionData, HdrPtr) == 44);
static_assert(offsetof(VBPositionData, RegimePos) == 68 && offsetof(VBPositionData, Stat) == 236);
static_assert(offsetof(VBPositionData, CANpos) == 242 && offsetof(VBPositionData, Value) == 252);
static_assert(offsetof(VBPositionData, PresetData) == 276 && offsetof(VBPositionData, Prate) == 356);
static_assert(offsetof(VBPositionData, limvalue) == 364 && offsetof(VBPositionData, vint) == 456);
static_assert(offsetof(VBPositionData, AbsTRepAlign) == 464 && offsetof(VBPositionData, CrateVal) == 472);
static_assert(offsetof(VBPositionData, DataFileName) == 484 && offsetof(VBPositionData, ProcName) == 1532);
static_assert(offsetof(VBPositionData, Spare) == 2564);

} // namespace records
