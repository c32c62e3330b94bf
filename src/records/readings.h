#pragma once

#include "records/smartbattery/scans.h"

namespace records {

#pragma pack(push, 1)

// A status record in engineering units: the head of the readings that user libraries get.
struct ChannelMeasurements {
    u8 Mode;
    u8 RF2;
    i32 Cycle;
    i32 Step;                 // from 0
    float TestTime, StepTime; // s
    float Voltage, Current;
    float Capacity, HalfCycleCapacity, LastHalfCycleCapacity; // Ah
    float Energy, HalfCycleEnergy, LastHalfCycleEnergy;       // Wh
    float TickSeconds;
};

struct AuxReadings {
    static constexpr int capacity = 48;

    float Value[capacity];
    u8 Number[capacity]; // the low byte of the input's number over all boards, from 1
    u16 PanelKind[capacity];
    Text8<3> Name[capacity];
};

struct SMBDescriptor {
    u8 Register;
    u16 Offset; // in the data block
    u8 Size;
};

using SMBDescriptors = std::array<SMBDescriptor, smbMaxFields>;

struct SMBReadings {
    TSMBhdr ScanData, HeaderData;
    SMBDescriptors ScanFields, HeaderFields;
};

struct ChannelReadings {
    ChannelMeasurements Measured;
    AuxReadings Aux;
    SMBReadings SMB;
};

struct ChannelScales {
    float maxV, minV;
    float FullScale, FullScaleAgain; // of the current in the present range and mode
};

#pragma pack(pop)

static_assert(sizeof(ChannelMeasurements) == 54 && offsetof(ChannelMeasurements, Voltage) == 18);
static_assert(sizeof(ChannelReadings) == 2070 && offsetof(ChannelReadings, Aux.Name) == 390);
static_assert(offsetof(ChannelReadings, SMB) == 534 && offsetof(ChannelReadings, SMB.ScanFields) == 1558);

} // namespace records
