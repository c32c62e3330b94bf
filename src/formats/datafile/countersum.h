#pragma once

#include "formats/datafile/readdata.h"

namespace formats {

// A step counts charge and energy anew, unless its options let the counters go on. This adds up what they had
// reached each time they began anew. It gets each record of a test in turn.
class CounterSum
{
public:
    struct Counters {
        double Capacity = 0, Energy = 0; // Ah and Wh
    };

    void take(const TTimeData &point, bool beginsWithStep);
    // From the last record on, if current flowed there, or else from the next one.
    void begin();

    // Counters that have gone on from before stand as recorded.
    Counters sum() const { return {m_offset.Capacity + m_last.Capacity, m_offset.Energy + m_last.Energy}; }
    bool isFlowing() const { return m_isFlowing; } // the current, up to the last record

private:
    Counters m_offset, m_last;
    bool m_isCounted = false; // m_last
    bool m_mayBeginAnew = false, m_isFlowing = false;
    quint8 m_lastEndCode = 0;
};

} // namespace formats
