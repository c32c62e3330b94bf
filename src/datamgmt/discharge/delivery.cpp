/*
 * Turns the counters of successive records into what a discharge delivered, as the growth of their
 * running sum from one record to the next. Records must come in order, as the sum, the time and
 * the direction of the last current carry over. A charge clears the amount since the last charge,
 * except for a reverse pulse, which is subtracted instead.
 */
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

Delivery::Amount Delivery::take(const formats::TTimeData &point, const formats::StepCounting &step)
{
    const formats::CounterSum::Counters before = m_counters.sum();
    m_counters.take(point, step);
    const formats::CounterSum::Counters now = m_counters.sum();
    // Kept up to date before the early returns too, or the next discharge could be credited with
    // the length of a rest.
    const double passed = point.TestTime - std::exchange(m_testTime, point.TestTime);
    if (!m_counters.isFlowing())
        return {};
    if (const TModeType kind = formats::modeClassOf(point.Mode);
        kind == TModeType::C || kind == TModeType::D) {
        // A charge within a discharge takes from it what the counters take back.
        m_isReversePulse = kind == TModeType::C && m_flow == TModeType::D
                           && (step.isWaveform || (step.countsDown && !step.beginsAnew));
        if (!m_isReversePulse)
            m_flow = kind;
    }
    if (isCharging()) {
        m_sinceCharge = {};
        return {};
    }
    const auto delivered = [&](double counted) {
        if (step.isWaveform)
            return step.countsDown ? counted : -counted;
        return m_isReversePulse ? -std::abs(counted) : std::abs(counted); // a step may count down
    };
    const Amount grown{delivered(now.Capacity - before.Capacity), delivered(now.Energy - before.Energy),
                       m_counters.isBeginningOfStep() ? 0 : std::max(passed, 0.0)};
    m_sinceCharge += grown;
    return grown;
}

} // namespace datamgmt
