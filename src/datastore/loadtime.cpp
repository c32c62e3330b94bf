#include "datastore/loadtime.h"

#include "formats/datafile/modecodes.h"
#include "platform/texts/numbers.h"
#include "records/procedures/stepparam.h"

namespace datastore {

using namespace formats;

namespace {

bool isStopped(int Mode) // in the middle of its step, by a problem or an operator
{
    return Mode == mode::problem || Mode == mode::suspended;
}

} // namespace

bool endsStep(int EndCode)
{
    constexpr int first = 127;
    return EndCode >= first && EndCode < endcode::suspended;
}

StepLoad::StepLoad(const StepParamStr &step) : keepsStepTime(records::keepsStepTime(step))
{
    // Of two levels that variables set, the second counts as the load, so that the pulses can be counted.
    const auto levelOf = [](QString value, bool otherwise) {
        const std::optional<double> number = platform::parseFloat(value.replace(u',', u'.'));
        return Level{number > 0, number ? *number > 0 : otherwise};
    };
    levels = {levelOf(step.Value, false), levelOf(step.Ends[0].Value, true)};
}

void LoadTime::add(int Mode, int EndCode, double StepTime, const StepLoad &step)
{
    const bool runsOn = m_lastEndCode == endcode::suspended || step.keepsStepTime;
    if (endsStep(m_lastEndCode) || EndCode == 0) {
        m_level = 0;
        if (!runsOn)
            m_lastStepTime = 0;
    }
    // The load lasted until the stop.
    if (isStopped(Mode) && !endsStep(m_lastEndCode))
        Mode = m_lastMode;
    const double passed = StepTime - (StepTime < m_lastStepTime ? 0 : m_lastStepTime);

    if (Mode == mode::discharge || Mode == mode::externalDischarge) {
        m_isUnderLoad = true;
        m_total += passed;
    } else if (Mode == mode::rest) {
        m_isUnderLoad = false;
    } else if (Mode == mode::pulseDischarge) {
        const bool endsSecond = EndCode == endcode::pulseSecondLevel;
        const bool endsLevel = endsSecond || EndCode == endcode::pulseFirstLevel;
        const int level = endsLevel ? endsSecond : m_level; // not every pulse is recorded
        m_isUnderLoad = step.levels[level].isLoad;
        if (step.levels[level].takesTime)
            m_total += passed;
        m_level = endsLevel ? !endsSecond : level;
    }
    m_lastMode = Mode;
    m_lastEndCode = EndCode;
    m_lastStepTime = StepTime;
}

} // namespace datastore
