#pragma once

#include "engine/api/base.h"

// The 80-bit counters of a status record, which come in three words. The exports Sub80bitVal and RetWattHr2
// belong here too. `lowResult` takes 8 bytes at any alignment.
namespace engine::base {

void Add80bitVal(quint32 low1, quint32 middle1, quint16 high1, quint32 low2, quint32 middle2, quint16 high2,
                 void *lowResult, quint16 *highResult);
void Add80bitValAlt(quint16 high1, quint16 high2, void *lowResult, quint16 *highResult, quint32 low1,
                    quint32 middle1, quint32 low2, quint32 middle2);

struct WattTicks {
    quint64 low = 0;
    quint16 high = 0;
};

// What a board's energy counter reads after `wattHours`, below 0 when it counts down; 0 for a scale that is
// not positive.
WattTicks WattHoursToTicks(double tickHundredths, double fullScale, double span, double wattHours);

} // namespace engine::base
