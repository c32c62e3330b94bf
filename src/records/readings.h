#pragma once

#include "records/fields.h"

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

#pragma pack(pop)

static_assert(sizeof(ChannelMeasurements) == 54 && offsetof(ChannelMeasurements, Voltage) == 18);

} // namespace records
