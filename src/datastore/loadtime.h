#pragma once

#include "formats/datafile/cycles/stepfollower.h"

namespace datastore {

// What of a procedure's step tells whether its records are under load.
struct StepLoad {
    StepLoad() = default;
    StepLoad(const formats::StepParamStr &step);

    bool keepsStepTime = false; // it goes on from the step before
    bool isWaveform = false;
    struct Level {              // of a pulse
        bool takesTime = false; // as load time
        bool isLoad = false;
    };
    std::array<Level, 2> levels;
    double period = 0, loadOfPeriod = 0; // s: of a pulse with both levels; 0 when the step doesn't tell
};

// For how long a cell has delivered current. It gets every record of a test in turn, be it a TTimeData or a
// Record, with the step of the record's own section. Each second under load counts once, also when the step
// time runs on behind a suspension or into the next step.
class LoadTime
{
public:
    template<typename Point>
    double AccumulateLoadTime(const Point &point, const StepLoad &step)
    {
        add({point.RecNum, point.StepNum, point.Mode, point.EndCode, point.StepTime}, step);
        return m_total;
    }

    double total() const { return m_total; }           // s
    bool isUnderLoad() const { return m_isUnderLoad; } // at the last record

private:
    struct Moment {
        quint32 RecNum;
        quint16 StepNum;
        quint8 Mode, EndCode;
        double StepTime;
    };
    void add(const Moment &point, const StepLoad &step);

    double m_total = 0;
    double m_lastStepTime = 0;
    int m_lastMode = 0;
    bool m_isUnderLoad = false;
    int m_level = 0; // the pulse is in
    formats::StepFollower m_steps;
};

} // namespace datastore
