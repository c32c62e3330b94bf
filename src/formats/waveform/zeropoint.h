#pragma once

#include "formats/wideint.h"
#include "records/status.h"

// During a waveform a board counts charge up and discharge down in the same counters. They begin at a zero
// point far above 0, so that they never wrap.
namespace formats {

inline constexpr qint64 ampTicksZero = (qint64(1) << 62) - 1;
inline constexpr T80Bit wattTicksZero{.Lo = 0, .Hi = 4096};

// Of a status record in either layout.
ChargeAndEnergy countersOf(const auto &status)
{
    return {qint64(status.amp_ticks), {quint64(status.watt_ticks), status.EXT_WATT_TICKS}};
}

void setCounters(auto &status, ChargeAndEnergy counters)
{
    status.amp_ticks = counters.amp_ticks;
    status.watt_ticks = counters.watt_ticks.Lo;
    status.EXT_WATT_TICKS = counters.watt_ticks.Hi;
}

inline ChargeAndEnergy operator+(ChargeAndEnergy a, ChargeAndEnergy b)
{
    return {qint64(quint64(a.amp_ticks) + quint64(b.amp_ticks)), Add80(a.watt_ticks, b.watt_ticks)};
}

inline ChargeAndEnergy operator-(ChargeAndEnergy a, ChargeAndEnergy b)
{
    return {qint64(quint64(a.amp_ticks) - quint64(b.amp_ticks)), Sub80(a.watt_ticks, b.watt_ticks)};
}

// A channel reaches a waveform step with the counters of its procedure, and waits there until the waveform
// begins.
inline bool hasZeroPoint(ChargeAndEnergy counters)
{
    constexpr qint64 beyondAnyCharge = 1'000'000'000'000'000'000;
    return counters.amp_ticks > beyondAnyCharge;
}

inline ChargeAndEnergy withoutZeroPoint(ChargeAndEnergy counters)
{
    constexpr qint16 beyondAnyEnergy = 1024; // some boards count energy without the high word
    return counters
           - ChargeAndEnergy{hasZeroPoint(counters) ? ampTicksZero : 0,
                             qint16(counters.watt_ticks.Hi) > beyondAnyEnergy ? wattTicksZero : T80Bit{}};
}

inline ChargeAndEnergy withZeroPoint(ChargeAndEnergy counters)
{
    return withoutZeroPoint(counters) + ChargeAndEnergy{ampTicksZero, wattTicksZero};
}

} // namespace formats
