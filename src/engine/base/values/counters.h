#pragma once

#include "engine/api/base.h"

// The 80-bit counters of a status record. The exports Sub80bitVal and RetWattHr2 belong here too.
namespace engine::base {

struct WattTicks {
    quint64 low = 0;
    quint16 high = 0;
};

// What a board's energy counter reads after `wattHours`; 0 for an energy or a scale that is not positive.
WattTicks WattHoursToTicks(double tickHundredths, double fullScale, double span, double wattHours);

} // namespace engine::base
