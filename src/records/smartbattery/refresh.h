#pragma once

#include "records/numbers.h"

#include <array>
#include <cstddef>

// The register writes that keep a smart battery awake, as a data file stores them.
namespace records {

#pragma pack(push, 1)

struct TSMBDetail {
    u8 DevAddr, RegAddr;
    u8 ValueSize; // 0: nothing to do; more than Value holds: the step's value was invalid
    std::array<u8, 24> Value;
    u8 I2COption;
    u8 IgnoreLastByte; // of a read-back
};

// Times are in seconds.
struct TRefreshSettings {
    u8 Active;      // 0 or 0xFF
    float StepTime; // for which a channel is held before it goes on
    float ReportTime;
    TSMBDetail Init, InitValidate, Periodic, PeriodicValidate;
    u32 Period, FirstSend;
};

// The first bytes of the Spare of a file's first header.
struct RefreshSettingsPlace {
    i32 offset = 0; // from 0, unlike the header's pointers
    i32 length = 0;
};

#pragma pack(pop)

static_assert(sizeof(TSMBDetail) == 29 && sizeof(TRefreshSettings) == 133);
static_assert(offsetof(TRefreshSettings, Init) == 9 && offsetof(TRefreshSettings, Period) == 125);

} // namespace records
