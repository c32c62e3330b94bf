/*
 * Takes the records of a test one by one, adds up voltage over time, and copies the running totals
 * whenever a cut-off voltage is reached. The end of a charge starts the totals again. The first
 * discharge that the rules accept starts a new state, and the one before it is kept to fall back
 * on. The records have to come in the order of time.
 */
#include "datamgmt/reports/celltest/cutoffwalk.h"

#include "formats/datafile/modecodes.h"

namespace datamgmt {

CutOffWalk::Temperatures CutOffWalk::Point::meanTemperatures() const
{
    Temperatures means;
    for (size_t i = 0; i < means.size(); ++i) {
        if (temperatureCounts[i] > 0)
            means[i] = temperatureSums[i] / temperatureCounts[i];
    }
    return means;
}

void CutOffWalk::take(const formats::TTimeData &point, bool isCharging, const Temperatures &temperatures)
{
    constexpr double secondsPerMinute = 60;
    if (std::isnan(point.Voltage)) // damaged
        return;
    if (!m_OCV)
        m_OCV = point.Voltage;
    m_Tmax = point.TestTime / secondsPerMinute;
    m_isDischarging = formats::modeClassOf(point.Mode) == formats::TModeType::D;
    if (!m_hasBegun && m_isDischarging && m_rules.begins(point)) {
        m_hasBegun = true;
        m_earlier = std::exchange(m_discharge, {});
    }
    if (!m_discharge.CCV) {
        if (!m_hasBegun && !m_isDischarging)
            return;
        m_discharge.CCV = point.Voltage;
        m_discharge.begin = m_Tmax;
    }

    Point &now = m_discharge.now;
    // Here `now` still describes the record before, which is the last one under load.
    if (std::exchange(m_discharge.isUnderLoad, m_isDischarging) && !m_isDischarging)
        m_discharge.lastUnderLoad = now;
    now.Imax = std::max(now.Imax, point.Current);
    if (std::exchange(m_discharge.isCharging, isCharging) && !isCharging) {
        now = {.Imax = now.Imax};
        m_discharge.begin = m_Tmax;
    }
    if (isCharging)
        return;
    for (size_t i = 0; i < temperatures.size(); ++i) {
        if (temperatures[i]) {
            now.temperatureSums[i] += *temperatures[i];
            ++now.temperatureCounts[i];
        }
    }
    // But for the temperatures, `now` is still the record before.
    std::vector<Point> &reached = m_discharge.reached;
    // One record can pass several cut-offs, which then share the same point. The list only grows
    // within a discharge, so a voltage that recovers and falls again changes nothing.
    while (reached.size() < m_VCOs.size() && m_rules.isReached(point.Voltage, m_VCOs[reached.size()]))
        reached.push_back(now);
    const double T = m_Tmax - m_discharge.begin;
    // The mean of two neighbouring voltages times the minutes between them: 3.0 V at 10 and 2.8 V
    // at 12 minutes add 5.8. The first record adds nothing, as its T is 0.
    now.VSum += (point.Voltage + now.V) / 2 * (T - now.T);
    now.Vmax = std::max(now.Vmax, point.Voltage);
    now.V = point.Voltage;
    now.E = point.Energy;
    now.Q = point.Capacity;
    now.T = T;
}

} // namespace datamgmt
