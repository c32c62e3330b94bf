#pragma once

#include "records/numbers.h"

#include <cstddef>

// What the engine and the chamber controller share. Chamber n has record n - 1 of both blocks. Each field has
// one writer; `Flags` has two, and changes only by atomic read-modify-write.
namespace records {

inline constexpr char evShareName[] = "EVShareData";
inline constexpr char evShareExtName[] = "EVShareDataEXT";
inline constexpr char evControllerLock[] = "TREVIK_EV_CONTROLLER_MUTEX"; // held while the controller runs
inline constexpr int sharedChambers = 256;

namespace EVFlag {
enum : u32 {
    ReadingValid = 0x02,
    ReadRequest = 0x04,
    NewSetPoint = 0x08,
    StopRequest = 0x10,
    Fault = 0x20,
    ShutDownByTester = 0x40,
};
}

struct TEVShareRec {
    float SetTempK;
    float ActTempK;
    float SetHum; // negative: none
    float ActHum;
    u32 Flags;
};

// With a CAN chamber on each channel, the first eight bytes are its latest frame instead.
struct TEVShareExtRec {
    u16 DigOut;
    u16 DigOutMask;
    u16 DigIn;
    i16 Spare6;
    float RampRate;
    u8 Spare12[12];
    u8 InUseChamber;
    u8 Spare25[7];
};

static_assert(sizeof(TEVShareRec) == 20 && offsetof(TEVShareRec, Flags) == 16);
static_assert(sizeof(TEVShareExtRec) == 32 && offsetof(TEVShareExtRec, InUseChamber) == 24);

} // namespace records
