#pragma once

#include "calibration/core/results/criteria.h"
#include "calibration/core/run/measurements.h"

namespace calibration {

// One target while it is verified: its record, its row in the running summary, and what comes out. Points
// count from 0, in the order of the record.
class Verification
{
public:
    Verification(Run &run, VerifyType type, const Target &target, double fullScale,
                 const AdvancedVerify &advanced);

    const Target &target() const { return m_target; }
    // Its last calibration was rejected: nothing is measured, and no point passes.
    bool isOfBadCalibration() const;

    void nameShunt(std::size_t index, const std::optional<RunShunt> &shunt);
    void nameNoMeter();                // where the channel itself has measured
    void skipPoint(std::size_t index); // is switched off
    // Has no readings. A current keeps the one that was commanded, which nothing has confirmed.
    void failPoint(std::size_t index, double command = 0);
    // Whether it is worth being read again at once.
    bool enter(std::size_t index, const VerifyParam::Point &point);
    // Stores the record. What needs no calibration is left as it was found.
    Verdict finish();

private:
    SummaryRow::Point &cellsOf(std::size_t index);
    void grade(std::size_t index, bool passes);

    Run &m_run;
    VerifyType m_type;
    Target m_target;
    Criterion m_criterion;
    std::optional<Criterion> m_skipCriterion;
    bool m_retriesPoints;
    VerifyParam m_record;
    SummaryRow &m_row;
    std::array<bool, 3> m_passes{true, true, true};
    bool m_isMeasured = false;  // at one point at least
    bool m_isGoodEnough = true; // to skip the calibration
    bool m_isGross = false;     // the last point is so far off that it must be the connection
    std::optional<std::size_t> m_lastPoint;
    int m_readings = 0; // of that point
};

} // namespace calibration
