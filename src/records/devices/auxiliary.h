#pragma once

#include "records/devices/panelkind.h"
#include "records/fields.h"
#include "records/status.h"

// Auxiliary inputs: the records of aiData.cfg, and the auxiliary block of a status record.
namespace records {

inline constexpr int auxPanelsPerBoard = 8; // the record has room for a ninth
inline constexpr int auxInputsPerPanel = 16;
inline constexpr int auxInputsPerBoard = auxPanelsPerBoard * auxInputsPerPanel;
inline constexpr int auxDescriptionLength = 30;

#pragma pack(push, 1)

struct RangeParam {
    float high, low, Range;
    Text8<3> engUnit;
};

struct ChanParam {
    u16 PosNotUsed;
    u16 BoardNotUsed;
    u16 TCType;    // thermocouple table, 0 for none
    u8 Options[4]; // the first is 1 when Descriptor holds a sensor definition
    u16 Channel;
};

struct CalParam {
    float slope, offset;
};

struct AiParam {
    u16 Priority;
    RangeParam RGE;
    ChanParam Chan;
    CalParam Cal;
    Text8<34> Descriptor; // behind auxDescriptionLength the calibration program keeps CalHigh and CalLow
    i32 ConstB;
    i16 ConstC;
};

struct AiPanelParam {
    u16 Kind; // PanelKind
    AiParam Input[auxInputsPerPanel];
    u16 SubType;
    u16 Linearisation;   // 0 B equation, 1 Steinhart-Hart
    float Constants[10]; // 2 nominal resistance, 3 B, 4 T0, 5 R0, 6 to 8 the coefficients a, b and c
    u8 Spare[33];
};

struct AiBoardParam {
    u8 Spare[8];
    AiPanelParam Panel[9];
};

// AIextTherm.cfg: further data of thermistor inputs, which nothing here reads.
struct AIextThermParam {
    u8 IsInUse;
    u8 Panel[9][17][65];
};

struct TDACCal {
    u16 R4ChgOffset, R4ChgSlope, R4DisOffset, R4DisSlope;
    u16 R3ChgOffset, R3ChgSlope, R3DisOffset, R3DisSlope;
    u16 R2ChgOffset, R2ChgSlope, R2DisOffset, R2DisSlope;
    u16 R1ChgOffset, R1ChgSlope, R1DisOffset, R1DisSlope;
};

struct TAuxBlockSettings {
    u16 Cap_voltage_Offset, Cap_voltage_Slope, Cap_voltage_Zero;
    u16 Cap_bank_voltage_reading, Cap_Bank_Voltage_range;
    u8 PortA, PortB, PortC, portD;
    u16 ISCB01_ID, ISCB02_ID, ISCB03_ID, ISCB04_ID;
    TDACCal Cal;
    u8 CommCountA, CommCountB, CommCountC, CommCountD, STFLAG, Useless;
    u16 CapTimeOutVal;
    u8 Spare[34];
};

union TAuxBlockData {
    TAuxBlockSettings AsSettings;
    TDACCal AsDACCal;
    Taux_data AsAux_data;
};

// The last snapshots of one board's raw readings, for averaging.
struct TAIBuf {
    static constexpr int capacity = 20;

    u8 BufPos;  // the slot written last
    u8 BufSize; // slots filled
    u16 Buf[capacity][auxInputsPerBoard];
};

#pragma pack(4)

struct VBRangeParam {
    float high, low, Range;
    Text16<3> engUnit;
};

struct VBAiParam {
    u16 Priority;
    VBRangeParam RGE;
    ChanParam Chan;
    CalParam Cal;
    Text16<32> Descriptor;
    i32 ConstB;
    i16 ConstC;
};

struct VBAiPanelParam {
    u16 Kind;
    VBAiParam Input[auxInputsPerPanel];
    u16 SubType;
    u16 Linearisation;
    float Constants[10];
    u8 Spare[36];
};

struct VBAiBoardParam {
    u8 Spare[8];
    VBAiPanelParam Panel[9];
};

#pragma pack(pop)

static_assert(sizeof(AiParam) == 77 && offsetof(AiParam, RGE) == 2 && offsetof(AiParam, Chan) == 17);
static_assert(offsetof(AiParam, Cal) == 29 && offsetof(AiParam, Descriptor) == 37);
static_assert(offsetof(AiParam, ConstB) == 71 && offsetof(AiParam, ConstC) == 75);
static_assert(sizeof(VBAiParam) == 116 && offsetof(VBAiParam, RGE) == 4 && offsetof(VBAiParam, Chan) == 24);
static_assert(offsetof(VBAiParam, Cal) == 36 && offsetof(VBAiParam, Descriptor) == 44);
static_assert(offsetof(VBAiParam, ConstB) == 108 && offsetof(VBAiParam, ConstC) == 112);
static_assert(sizeof(AiPanelParam) == 1311 && offsetof(AiPanelParam, Input) == 2);
static_assert(offsetof(AiPanelParam, SubType) == 1234 && offsetof(AiPanelParam, Constants) == 1238);
static_assert(sizeof(VBAiPanelParam) == 1940 && offsetof(VBAiPanelParam, Input) == 4);
static_assert(offsetof(VBAiPanelParam, SubType) == 1860 && offsetof(VBAiPanelParam, Constants) == 1864);
static_assert(sizeof(AiBoardParam) == 11807 && sizeof(AIextThermParam) == 9946);
static_assert(sizeof(VBAiBoardParam) == 17468);
static_assert(sizeof(TAuxBlockSettings) == 96 && offsetof(TAuxBlockSettings, PortA) == 10);
static_assert(offsetof(TAuxBlockSettings, Cal) == 22 && offsetof(TAuxBlockSettings, CommCountA) == 54);
static_assert(offsetof(TAuxBlockSettings, CapTimeOutVal) == 60);
static_assert(sizeof(TAuxBlockData) == 96);
static_assert(sizeof(TAIBuf) == 5122);

} // namespace records
