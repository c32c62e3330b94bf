#pragma once

#include "engine/start/waveform/waveformdata.h"

// During a waveform a board counts charge up and discharge down in the same counters. They begin at a zero
// point far above 0, so that they never wrap.
namespace engine::start {

inline constexpr qint64 ampTicksZero = (qint64(1) << 62) - 1;
inline constexpr formats::T80Bit wattTicksZero{.Lo = 0, .Hi = 4096};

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

// Puts the sums where a waveform's records carry them: in the counters of this half cycle and the last.
void showSums(auto &status, ChargeAndEnergy charged, ChargeAndEnergy discharged)
{
    status.hc_amp_ticks = charged.amp_ticks;
    status.hc_watt_ticks = charged.watt_ticks.Lo;
    status.EXT_HC_WATT_TICKS = charged.watt_ticks.Hi;
    status.Lhc_amp_ticks = discharged.amp_ticks;
    status.Lhc_watt_ticks = discharged.watt_ticks.Lo;
    status.EXT_LAST_HC_WATT = discharged.watt_ticks.Hi;
}

inline ChargeAndEnergy operator+(ChargeAndEnergy a, ChargeAndEnergy b)
{
    return {qint64(quint64(a.amp_ticks) + quint64(b.amp_ticks)), formats::Add80(a.watt_ticks, b.watt_ticks)};
}

inline ChargeAndEnergy operator-(ChargeAndEnergy a, ChargeAndEnergy b)
{
    return {qint64(quint64(a.amp_ticks) - quint64(b.amp_ticks)), formats::Sub80(a.watt_ticks, b.watt_ticks)};
}

// Leaves counters that don't have it as they are: data points from before a waveform's start still arrive
// after it.
inline ChargeAndEnergy withoutZeroPoint(ChargeAndEnergy counters)
{
    constexpr qint64 beyondAnyCharge = 1'000'000'000'000'000'000;
    constexpr qint16 beyondAnyEnergy = 1024;
    return counters
           - ChargeAndEnergy{counters.amp_ticks > beyondAnyCharge ? ampTicksZero : 0,
                             qint16(counters.watt_ticks.Hi) > beyondAnyEnergy ? wattTicksZero
                                                                              : formats::T80Bit{}};
}

inline ChargeAndEnergy withZeroPoint(ChargeAndEnergy counters)
{
    return withoutZeroPoint(counters) + ChargeAndEnergy{ampTicksZero, wattTicksZero};
}

} // namespace engine::start
