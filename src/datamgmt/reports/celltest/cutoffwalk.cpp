#include "datamgmt/reports/celltest/cutoffwalk.h"

#include "formats/datafile/modecodes.h"

namespace datamgmt {

void CutOffWalk::take(const formats::TTimeData &point)
{
    constexpr double secondsPerMinute = 60;
    if (std::isnan(point.Voltage)) // damaged
        return;
    if (!m_OCV)
        m_OCV = point.Voltage;
    const double minutes = point.TestTime / secondsPerMinute;
    if (!m_CCV) {
        if (!m_rules.begins(point))
            return;
        m_CCV = point.Voltage;
        m_begin = minutes;
    }
    const Point before = m_now;
    m_now.Vmax = std::max(m_now.Vmax, point.Voltage);
    m_now.Imax = std::max(m_now.Imax, point.Current);
    m_now.V = point.Voltage;
    m_now.E = point.Energy;
    m_now.Q = point.Capacity;
    m_now.T = minutes - m_begin;
    m_now.VSum += (m_now.V + before.V) / 2 * (m_now.T - before.T);
    m_Tmax = minutes;

    m_isDischarging = formats::modeClassOf(point.Mode) == formats::TModeType::D;
    if (m_isDischarging)
        m_lastDischarging = m_now;
    while (m_reached.size() < m_VCOs.size() && m_rules.isReached(point.Voltage, m_VCOs[m_reached.size()]))
        m_reached.push_back(before);
}

} // namespace datamgmt
