#pragma once

#include "formats/datafile/legacy/section.h"
#include "formats/datafile/readdata.h"
#include "records/forward.h"

namespace formats {

// A multi-level pulse runs through several steps but leaves one record, which becomes one data point a level.
class PulseLevels
{
public:
    // With every record, once `point` holds its ordinary values: makes it the first level, if it has levels.
    void take(const LegacySection &section, const records::chInfoType &record, TTimeData &point);

    bool pending() const { return m_next < m_count; }
    void deliverNext(TTimeData &point);

private:
    struct Level {
        double duration = 0; // s
        quint16 StepNum = 0;
        quint8 Range = 0;
        float Voltage = 0, Current = 0;
    };

    void findLevels(const LegacySection &section, const records::chInfoType &record);

    std::array<Level, 16> m_levels;
    size_t m_count = 0, m_next = 0;
    // A pulse is stamped when it is over; its levels are counted on from the last record before the pulses.
    std::optional<quint64> m_testTimeOffset;
    quint64 m_lastTestTime = 0;
};

} // namespace formats
