#pragma once

#include "formats/datafile/readdata.h"

#include <functional>
#include <optional>

namespace datamgmt {

// Follows the discharge of a cell, and keeps what it had delivered at the last record before its voltage came
// down to each cut-off voltage. It gets every record of the file in turn.
class CutOffWalk
{
public:
    struct Point {
        double Vmax = 0, V = 0;
        double E = 0, Q = 0; // Wh and Ah
        double Imax = 0;
        double T = 0;    // minutes since the discharge began
        double VSum = 0; // V over T

        double Vbar() const { return T > 0 ? VSum / T : 0; }
    };
    struct Rules {
        std::function<bool(const formats::TTimeData &point)> begins;
        std::function<bool(double voltage, double VCO)> isReached;
    };

    // The highest cut-off voltage comes first.
    CutOffWalk(std::vector<double> VCOs, Rules rules) : m_VCOs(std::move(VCOs)), m_rules(std::move(rules)) {}

    void take(const formats::TTimeData &point);

    bool hasBegun() const { return m_CCV.has_value(); }
    bool isDischarging() const { return m_isDischarging; } // at the last record taken
    size_t reachedCount() const { return m_reached.size(); }
    // The last record of the discharge stands in for a cut-off voltage that was never reached. Nothing
    // without a discharge.
    std::optional<Point> at(size_t index) const
    {
        return index < m_reached.size() ? m_reached[index] : m_lastDischarging;
    }
    const std::optional<Point> &last() const { return m_lastDischarging; }

    double OCV() const { return m_OCV.value_or(0); }
    double CCV() const { return m_CCV.value_or(0); }
    double Tmax() const { return m_Tmax; } // test time of the last record, minutes

private:
    const std::vector<double> m_VCOs;
    const Rules m_rules;
    std::vector<Point> m_reached;
    std::optional<Point> m_lastDischarging;
    std::optional<double> m_OCV, m_CCV;
    bool m_isDischarging = false;
    Point m_now;
    double m_begin = 0, m_Tmax = 0;
};

} // namespace datamgmt
