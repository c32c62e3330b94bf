#include "datamgmt/discharge/delivery.h"

#include "formats/datafile/modecodes.h"

namespace datamgmt {

using formats::TModeType;

Delivery::Amount &Delivery::Amount::operator+=(const Amount &more)
{
    Capacity += more.Capacity;
    Energy += more.Energy;
    Time += more.Time;
    return *this;
}

Delivery::Amount Delivery::take(const formats::TTimeData &point, bool countersBeginWithStep)
{
    const formats::CounterSum::Counters before = m_counters.sum();
    m_counters.take(point, countersBeginWithStep);
    const formats::CounterSum::Counters now = m_counters.sum();
    const double passed = point.TestTime - std::exchange(m_testTime, point.TestTime);
    if (!m_counters.isFlowing())
        return {};
    if (const TModeType kind = formats::modeClassOf(point.Mode); kind == TModeType::C || kind == TModeType::D)
        m_flow = kind;
    if (isCharging()) {
        m_sinceCharge = {};
        return {};
    }
    // A step may count down.
    const Amount grown{std::abs(now.Capacity - before.Capacity), std::abs(now.Energy - before.Energy),
                       std::max(passed, 0.0)};
    m_sinceCharge += grown;
    return grown;
}

} // namespace datamgmt
