#pragma once

#include "records/numbers.h"

#include <cstddef>

namespace records {

#pragma pack(push, 1)

// A chamber whose set point is an analog output of a controller board: the record of Type18Chamber.cfg.
struct Type18ChamberRecord {
    float Tmax;
    float Tmin;
    float DacGain;   // the counts from Tmin to Tmax
    float DacOffset; // the count at Tmin
    u8 Reserved1[8];
    u16 DacValue;
    u8 ReadingMode; // 0: the actual temperature is computed back from DacValue
    float Factor2;
    float Offset2;
    u8 Reserved2[10];
    DateTime SavedAt;
    u8 Reserved3[75];
};

#pragma pack(pop)

static_assert(sizeof(Type18ChamberRecord) == 128 && offsetof(Type18ChamberRecord, DacValue) == 24);
static_assert(offsetof(Type18ChamberRecord, Factor2) == 27 && offsetof(Type18ChamberRecord, SavedAt) == 45);

} // namespace records
