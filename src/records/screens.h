#pragma once

#include "records/fields.h"

// What the engine fills for the front end's channel screens. Channels count from 0.
namespace records {

using ScreenText = Text16<20>; // filled up with zeros

// The texts about one channel, in the order of the record. It grows at its end.
enum class DetailedText {
    State,
    MaxVoltage,
    MinVoltage,
    MaxCurrent,
    CurrentRange,
    BoardSpeed,
    DeviceLabel,
    Device,
    Voltage,
    Current,
    Power,
    Resistance,
    TestTime,
    StepTime,
    Step,
    Cycle,
    Capacity,
    HalfCycleCapacity,
    LastHalfCycleCapacity,
    Energy,
    HalfCycleEnergy,
    LastHalfCycleEnergy,
    RangeType,
    SlowRelay,
    Loop1,
    Loop2,
    Loop3,
    Loop4,
    CRate,
    Mass,
    Count
};

#pragma pack(push, 4)

struct DetailedScreenRecord {
    i16 Channel;
    WordBool MilliAmps, MilliVolts, MilliWatts, Scientific;
    i16 AuxCount; // from here on the engine's
    Color BackColor, ForeColor;
    std::array<ScreenText, std::size_t(DetailedText::Count)> Texts;
};

struct AuxScreenRecord {
    i16 Channel;
    i16 AuxIndex;
    u16 AbsAuxPos; // the engine's, as is Text
    WordBool MilliAmps, MilliVolts, MilliWatts, Scientific;
    u16 Reserved;
    ScreenText Text;
};

struct IntermediateScreenRecord {
    Color ForeColor, BackColor;
    std::array<ScreenText, 10> Texts;
};

#pragma pack(pop)

static_assert(sizeof(ScreenText) == 40 && offsetof(DetailedScreenRecord, Texts) == 20);
static_assert(sizeof(AuxScreenRecord) == 56 && offsetof(AuxScreenRecord, Text) == 16);
static_assert(sizeof(IntermediateScreenRecord) == 408);

} // namespace records
