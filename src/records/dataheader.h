#pragma once

#include "records/numbers.h"

#include <cstddef>

namespace records {

#pragma pack(push, 1)

// In EVChamberNum, where an auxiliary input tells the chamber's temperature.
inline constexpr u16 globalAuxMonitor = 499;

// Opens each section of a test data file in the legacy format, the one that the tester writes.
struct HeaderType {
    u16 revision;
    FilePointer ChDataPtr;
    FilePointer ChPosPtr;
    FilePointer aiPtr;
    u16 aiRec;
    FilePointer testNamePtr;
    FilePointer testAlgPtr;
    u16 testAlgRec;
    FilePointer testEndPtr;
    u16 testEndRec;
    FilePointer dataPtr;
    u16 datalen;
    FilePointer brdPtr;
    FilePointer SMBhdrPtr;
    FilePointer NextHdr;
    float Mass;
    float C_Rate;
    FilePointer ExtPtr;
    FilePointer LastHdr;
    FilePointer CallDataPt;
    FilePointer TestInfoPtr;
    i32 SystemType;
    u16 AddLoopStep, AddLoopStep1, AddLoopStep2, AddLoopStep3;
    u16 RegimePos;
    FilePointer AddInitDataPtr;
    i32 AddInitDataLen;
    u16 EVChamberNum;
    u16 SubLvl;
    FilePointer WBProcPtr;
    u16 WBProcSteps;
    float Volume, Area;
    float V_Rate, R_Rate, P_Rate, I_Rate, E_Rate;
    FilePointer SMBPosSettingsPtr;
    FilePointer SMBHeaderSettingsPtr;
    float ParallelR;
    FilePointer CANPtr;
    FilePointer PosDataPtr;
    FilePointer PosExtDataPtr;
    FilePointer DebugDataPtr;
    i32 DebugDataLength;
    FilePointer SystemIDPtr;
    u8 SystemIDLen;
    FilePointer XMLProcPtr;
    i32 XMLProcSize;
    u16 Special_GUI;
    FilePointer Special_GUI_DataPtr;
    u16 Special_GUI_DataLen;
    float MaxStepsPerSec;
    float MaxDataRate;
    float VDivHiR, VDivLoR;
    u16 SMBVersion;
    u8 Spare[211]; // begins with the pointer and the length of the smart-battery refresh settings
};

// The firing supply of a thermal battery test.
struct TSpecial_GUI_Data05 {
    u16 PS_Type;
    float PS_volts;
    float PS_amps;
    u32 fire_PW; // tenths of a millisecond
    u8 data[41];
};

#pragma pack(pop)

static_assert(sizeof(HeaderType) == 416 && offsetof(HeaderType, testNamePtr) == 16);
static_assert(offsetof(HeaderType, dataPtr) == 32 && offsetof(HeaderType, NextHdr) == 46);
static_assert(offsetof(HeaderType, ExtPtr) == 58 && offsetof(HeaderType, SystemType) == 74);
static_assert(offsetof(HeaderType, RegimePos) == 86 && offsetof(HeaderType, SubLvl) == 98);
static_assert(offsetof(HeaderType, WBProcPtr) == 100 && offsetof(HeaderType, Volume) == 106);
static_assert(offsetof(HeaderType, SMBPosSettingsPtr) == 134 && offsetof(HeaderType, CANPtr) == 146);
static_assert(offsetof(HeaderType, SystemIDLen) == 170 && offsetof(HeaderType, XMLProcPtr) == 171);
static_assert(offsetof(HeaderType, Special_GUI) == 179 && offsetof(HeaderType, MaxStepsPerSec) == 187);
static_assert(offsetof(HeaderType, SMBVersion) == 203);
static_assert(sizeof(TSpecial_GUI_Data05) == 55 && offsetof(TSpecial_GUI_Data05, fire_PW) == 10);

} // namespace records
