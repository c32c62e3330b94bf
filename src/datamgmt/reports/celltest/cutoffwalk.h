#pragma once

#include "formats/datafile/readdata.h"

#include <functional>
#include <optional>

namespace datamgmt {

// Follows the discharges of a cell, and keeps what it had delivered since its last charge at the last record
// before its voltage came down to each cut-off voltage for the first time. It gets every record of the file
// in turn.
class CutOffWalk
{
public:
    // Of the ambience and of the cell, °C; nothing that wasn't measured.
    using Temperatures = std::array<std::optional<double>, 2>;

    struct Point {
        double Vmax = 0, V = 0;
        double E = 0, Q = 0; // Wh and Ah
        double Imax = 0;     // of all discharges and charges so far
        double T = 0;        // minutes since the discharge began
        double VSum = 0;     // V over T
        std::array<double, 2> temperatureSums{};
        std::array<int, 2> temperatureCounts{};

        double Vbar() const { return T > 0 ? VSum / T : 0; }
        Temperatures meanTemperatures() const;
    };
    struct Rules {
        // Whether a discharge with this record is the one that counts. One before it counts only when none
        // follows.
        bool (*begins)(const formats::TTimeData &point);
        std::function<bool(double voltage, double VCO)> isReached;
    };

    // The highest cut-off voltage comes first.
    CutOffWalk(std::vector<double> VCOs, Rules rules) : m_VCOs(std::move(VCOs)), m_rules(std::move(rules)) {}

    // `isCharging` as in `Delivery`.
    void take(const formats::TTimeData &point, bool isCharging, const Temperatures &temperatures = {});

    bool isDischarging() const { return m_isDischarging; } // at the last record taken

    bool hasReached(size_t index) const { return index < discharge().reached.size(); }
    // The last record of the last discharge stands in for a cut-off voltage that was never reached. Nothing
    // without a discharge.
    std::optional<Point> at(size_t index) const
    {
        return hasReached(index) ? discharge().reached[index] : last();
    }
    std::optional<Point> last() const { return discharge().last(); }
    double OCV() const { return m_OCV.value_or(0); }
    double CCV() const { return discharge().CCV.value_or(0); }
    double Tmax() const { return m_Tmax; } // test time of the last record, minutes

private:
    struct Discharge {
        std::optional<double> CCV; // once it has begun
        double begin = 0;
        Point now = {};
        bool isUnderLoad = false, isCharging = false; // now
        std::optional<Point> lastUnderLoad = {};      // once it isn't any more
        std::vector<Point> reached = {};              // by cut-off voltage

        std::optional<Point> last() const { return isUnderLoad ? now : lastUnderLoad; }
    };
    const Discharge &discharge() const { return m_discharge.last() ? m_discharge : m_earlier; }

    const std::vector<double> m_VCOs;
    const Rules m_rules;
    std::optional<double> m_OCV;
    double m_Tmax = 0;
    bool m_isDischarging = false, m_hasBegun = false;
    Discharge m_discharge, m_earlier;
};

} // namespace datamgmt
