#include "formats/datafile/countersum.h"

#include "formats/datafile/modecodes.h"

namespace formats {

void CounterSum::take(const TTimeData &point, bool beginsWithStep)
{
    if (!std::isfinite(point.Capacity) || !std::isfinite(point.Energy)) // damaged
        return;
    m_mayBeginAnew |= beginsWithStep && (point.EndCode == 0 || endsStep(m_lastEndCode));
    const TModeType kind = modeClassOf(point.Mode);
    const bool isStop = isStopped(point.Mode) && m_isFlowing && !endsStep(m_lastEndCode);
    const bool isResumed = m_lastEndCode == endcode::suspended;
    m_isFlowing = kind == TModeType::C || kind == TModeType::D || isStop;
    m_lastEndCode = point.EndCode;
    if (!m_isFlowing)
        return;
    // A counter that began anew is back at zero with the first record.
    const bool hasGoneOn =
        (point.EndCode == 0 || isResumed) && std::abs(point.Capacity) >= std::abs(m_last.Capacity);
    if (std::exchange(m_mayBeginAnew, false) && !hasGoneOn && m_isCounted)
        m_offset = sum();
    m_last = {point.Capacity, point.Energy};
    m_isCounted = true;
}

void CounterSum::begin()
{
    m_offset = {};
    m_isCounted = m_isFlowing;
}

} // namespace formats
