#include "formats/datafile/countersum.h"

#include "formats/datafile/modecodes.h"
#include "records/procedures/stepparam.h"

namespace formats {

StepCounting countingOf(const StepParamStr &step)
{
    const QString type = step.SType.toUpper();
    return {.beginsAnew = !records::keepsCounters(step),
            .countsDown = step.Option3 == 'Y',
            .isWaveform = type == u"WAVEFORM" || type == u"ZODEZARO"};
}

void CounterSum::take(const TTimeData &point, const StepCounting &step)
{
    if (!std::isfinite(point.Capacity) || !std::isfinite(point.Energy)) // damaged
        return;
    m_mayBeginAnew |= step.beginsAnew && !isWithinStep(point, step);
    const TModeType kind = modeClassOf(point.Mode);
    const bool isStop = isStopped(point.Mode) && m_isFlowing && !endsStep(m_before.EndCode);
    const bool isResumed = m_before.EndCode == endcode::suspended;
    m_isFlowing = kind == TModeType::C || kind == TModeType::D || isStop;
    m_before = {point.RecNum, point.StepNum, point.StepTime, point.EndCode};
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

bool CounterSum::isWithinStep(const TTimeData &point, const StepCounting &step) const
{
    const bool isNextPulseLevel = point.RecNum == m_before.RecNum; // one record has them all
    // The levels of a waveform begin and end like steps, but its time goes on.
    const bool isNextWaveformLevel =
        step.isWaveform && point.StepNum == m_before.StepNum && point.StepTime >= m_before.StepTime;
    return isNextPulseLevel || isNextWaveformLevel || (point.EndCode != 0 && !endsStep(m_before.EndCode));
}

void CounterSum::begin()
{
    m_offset = {};
    m_isCounted = m_isFlowing;
}

} // namespace formats
