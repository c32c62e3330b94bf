#pragma once

#include "formats/datafile/input.h"
#include "formats/datafile/ng/ngrecords.h"
#include "formats/datafile/readdata.h"

// The channel that ran a test, and how its raw numbers become volts, amperes and degrees.
namespace formats::ng {

// The section in any of its forms, which are told apart by their length.
TChanSettings readChanSettings(DataInput &input, const TFileHeader &header);

class Channel
{
public:
    enum Direction { Discharge, Charge };

    Channel() = default;
    explicit Channel(const TChanSettings &settings);

    bool rangeRatioRepaired() const { return m_rangeRatioRepaired; }
    RangeMaxima rangeMaxima() const { return {m_sides[Charge].MaxRangeI, m_sides[Discharge].MaxRangeI}; }

    // Ranges count from 1, the largest.
    static int rangeOf(const TDataPoint &point);
    double amps(double raw, Direction direction, int range) const;
    // Of a setting in the step table. Unlike a reading, it is scaled by the range's unrounded full scale.
    double setAmps(double raw, Direction direction, int range) const;
    double voltSpan(double raw) const;
    double volts(double raw) const { return voltSpan(raw) + Vmin; }

    // Range, Voltage, Current and the capacities and energies.
    void convert(const TDataPoint &point, TTimeData &data) const;
    // The readings of the trace, oldest first.
    void convertSamples(const TDataPoint &point, int range, TScopeTrace &trace) const;

private:
    struct Side {
        std::array<double, rangeCount> MaxRangeI{};
        std::array<Calibration, rangeCount> currentCalibration{};
        Calibration voltageCalibration{};
    };

    float Vmin = 0, Vspan = 0;
    bool IsSingleRange = false;
    std::array<Side, 2> m_sides;
    bool m_rangeRatioRepaired = false;
};

// Nothing for a thermistor of unknown model.
std::optional<float> auxValue(const TAuxPanel &panel, quint16 raw);

} // namespace formats::ng
