#include "formats/datafile/cycles/countersum.h"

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
    const int endCodeBefore = m_steps.lastEndCode();
    m_mayBeginAnew |= !m_steps.follow(point, step.isWaveform) && step.beginsAnew;
    const TModeType kind = modeClassOf(point.Mode);
    // The counters of a suspended NG record may be in the scale of the other direction.
    const bool isStop =
        isStopped(point.Mode) && point.Mode != mode::suspendedNg && m_isFlowing && !endsStep(endCodeBefore);
    m_isFlowing = kind == TModeType::C || kind == TModeType::D || isStop;
    if (!m_isFlowing)
        return;
    // A counter that began anew is back at zero with the first record. One that has gone on may have been
    // rounded, where the operator entered it for a test from the archive.
    const bool hasGoneOn = point.EndCode == 0 && std::abs(point.Capacity) >= std::abs(m_last.Capacity) / 2;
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
