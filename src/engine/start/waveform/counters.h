#pragma once

#include "formats/waveform/zeropoint.h"

// The charge and energy counters of a status record in either layout.
namespace engine::start {

using formats::ChargeAndEnergy;
using formats::countersOf;
using formats::setCounters;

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

} // namespace engine::start
