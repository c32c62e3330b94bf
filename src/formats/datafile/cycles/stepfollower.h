#pragma once

#include "formats/datafile/modecodes.h"

namespace formats {

// Follows the steps of a test, and gets each of its records in turn.
class StepFollower
{
public:
    // Returns whether the record goes on with the step of the one before it. A waveform's levels begin and
    // end like steps, but its time goes on.
    bool follow(const auto &point, bool isWaveform)
    {
        const bool isSameRecord = point.RecNum == m_last.RecNum; // of a pulse it has all levels
        m_isNextPulseLevel = isSameRecord && point.StepNum != m_last.StepNum;
        const bool isNextWaveformLevel =
            isWaveform && point.StepNum == m_last.StepNum && point.StepTime >= m_last.StepTime;
        const bool isWithinStep = point.EndCode != 0 && !endsStep(m_last.EndCode);
        const bool goesOn = isSameRecord || isNextWaveformLevel || isWithinStep;
        m_isBeginning = !goesOn && point.EndCode == 0;
        m_last = {point.RecNum, point.StepNum, point.StepTime, point.EndCode};
        return goesOn;
    }
    // Whether that record was made as its step began. What had passed before was no part of the step.
    bool isBeginning() const { return m_isBeginning; }
    // Whether it is a further level of the same pulse, with a step time of its own.
    bool isNextPulseLevel() const { return m_isNextPulseLevel; }
    int lastEndCode() const { return m_last.EndCode; }

private:
    bool m_isBeginning = false, m_isNextPulseLevel = false;
    struct {
        quint32 RecNum = 0;
        quint16 StepNum = 0;
        double StepTime = 0;
        quint8 EndCode = 0;
    } m_last;
};

} // namespace formats
