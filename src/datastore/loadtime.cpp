/*
 * Adds up how long a cell was under load, record by record. StepLoad works out beforehand what a
 * step's texts tell about its pulses, and add() combines this with the mode and step time of each
 * record. Since only the difference to the previous record counts, the records have to come in
 * order and without omissions.
 */
#include "datastore/loadtime.h"

#include "formats/datafile/cycles/countersum.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/procedures/stepparam.h"

namespace datastore {

using namespace formats;

namespace {

std::optional<double> numberIn(QString value)
{
    return platform::parseFloat(value.replace(u',', u'.'));
}

} // namespace

StepLoad::StepLoad(const StepParamStr &step)
    : keepsStepTime(records::keepsStepTime(step)), isWaveform(countingOf(step).isWaveform)
{
    // Of two levels that variables set, the second counts as the load, so that the pulses can be counted.
    const auto levelOf = [](const QString &value, bool otherwise) {
        // An empty optional compares as less than 0, so a level without a readable number adds no
        // time, though it may still count as load.
        const std::optional<double> number = numberIn(value);
        return Level{number > 0, number ? *number > 0 : otherwise};
    };
    levels = {levelOf(step.Value, false), levelOf(step.Ends[0].Value, true)};

    // Rows 2 and 3 of a pulse's ends are "PulseOn" and "Period".
    const double on = numberIn(step.Ends[1].Value).value_or(0),
                 whole = numberIn(step.Ends[2].Value).value_or(0);
    if (platform::trim(step.Ends[1].SType) != u"PulseOn" || !(on > 0 && on < whole))
        return;
    period = whole;
    // With 2 s on in a period of 10 s, this is 2 if only the first level takes time, 8 if only the
    // second does, and 10 for both.
    loadOfPeriod = (levels[0].takesTime ? on : 0) + (levels[1].takesTime ? whole - on : 0);
}

void LoadTime::add(const Moment &point, const StepLoad &step)
{
    const auto [RecNum, StepNum, ownMode, EndCode, StepTime] = point;
    // Has to be fetched before follow() moves on to this point.
    const int endCodeBefore = m_steps.lastEndCode();
    if (!m_steps.follow(point, step.isWaveform)) {
        m_level = 0;
        if (endCodeBefore != endcode::suspended && !step.keepsStepTime)
            m_lastStepTime = 0;
    } else if (m_steps.isNextPulseLevel()) {
        m_lastStepTime = 0;
    }
    // The load lasted until the stop.
    const int Mode = isStopped(ownMode) && !endsStep(endCodeBefore) ? m_lastMode : ownMode;
    // A step time below the last one means that the clock began anew: 60 after 50 adds 10 s, 5
    // after 50 adds 5 s.
    double passed = StepTime - (StepTime < m_lastStepTime ? 0 : m_lastStepTime);

    if (Mode == mode::discharge || Mode == mode::externalDischarge) {
        m_isUnderLoad = true;
        m_total += passed;
    } else if (Mode == mode::rest) {
        m_isUnderLoad = false;
    } else if (Mode == mode::pulseDischarge) {
        const bool endsSecond = EndCode == endcode::pulseSecondLevel;
        const bool endsLevel = endsSecond || EndCode == endcode::pulseFirstLevel;
        const int level = endsLevel ? endsSecond : m_level; // not every pulse is recorded
        if (step.period > 0) {
            constexpr double rounding = 0.01; // of a period
            // Whole pulses between two records count by their load share, the rest by its level.
            // With a period of 10, 25 s are two pulses and 5 s. The rounding makes 19.95 s two
            // pulses as well, and the maximum below then keeps the rest from being negative.
            const double pulses = std::floor(passed / step.period + rounding);
            m_total += pulses * step.loadOfPeriod;
            passed = std::max(passed - pulses * step.period, 0.0);
        }
        m_isUnderLoad = step.levels[level].isLoad;
        if (step.levels[level].takesTime)
            m_total += passed;
        m_level = endsLevel ? !endsSecond : level;
    }
    // Keeps the replaced mode, so that several stops in a row still refer to the load before them.
    m_lastMode = Mode;
    m_lastStepTime = StepTime;
}

} // namespace datastore
