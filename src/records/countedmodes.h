#pragma once

#include "records/position.h"
#include "records/positionflags.h"
#include "records/vocabulary.h"

namespace records {

// The modes in whose full scales the counters of a status stand.
struct CountedModes {
    Mode total, halfCycle, lastHalfCycle;
};

constexpr CountedModes countedModes(const VBchInfoType &status, const VBPositionData &position)
{
    const Mode counted = countedMode(status);
    // In the place of the half-cycles, a waveform has all that it has charged and all that it has discharged.
    if (position.Flags & waveformRunsFlag)
        return {counted, Mode::Charge, Mode::Discharge};
    return {counted, counted, oppositeOf(counted)};
}

} // namespace records
