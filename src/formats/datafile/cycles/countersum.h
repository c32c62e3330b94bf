#pragma once

#include "formats/datafile/cycles/stepfollower.h"

namespace formats {

// What a step does with the board's counters of charge and energy.
struct StepCounting {
    bool beginsAnew = false; // with the step
    bool countsDown = false;
    bool isWaveform = false; // it counts charges up and discharges down, or the reverse if it counts down
};
StepCounting countingOf(const StepParamStr &step);

// Adds up what the counters had reached each time they began anew. It gets each record of a test in turn.
class CounterSum
{
public:
    struct Counters {
        double Capacity = 0, Energy = 0; // Ah and Wh
    };

    void take(const TTimeData &point, const StepCounting &step);
    // From the last record on, if current flowed there, or else from the next one.
    void begin();

    // Counters that have gone on from before stand as recorded.
    Counters sum() const { return {m_offset.Capacity + m_last.Capacity, m_offset.Energy + m_last.Energy}; }
    bool isFlowing() const { return m_isFlowing; }                   // the current, up to the last record
    bool isBeginningOfStep() const { return m_steps.isBeginning(); } // the last record

private:
    Counters m_offset, m_last;
    bool m_isCounted = false; // m_last
    bool m_mayBeginAnew = false, m_isFlowing = false;
    StepFollower m_steps;
};

} // namespace formats
