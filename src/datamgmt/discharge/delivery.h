#pragma once

#include "formats/datafile/cycles/countersum.h"

namespace datamgmt {

// What a cell delivers in its discharges, whatever steps they are made of. It gets each record of a test in
// turn.
class Delivery
{
public:
    struct Amount {
        double Capacity = 0, Energy = 0; // Ah and Wh
        double Time = 0;                 // s, in steps that discharge

        Amount &operator+=(const Amount &more);
    };

    // What has come since the record before.
    Amount take(const formats::TTimeData &point, const formats::StepCounting &step);
    const Amount &sinceCharge() const { return m_sinceCharge; }
    bool isCharging() const { return m_flow == formats::TModeType::C; } // or was, when current flowed last

private:
    formats::CounterSum m_counters;
    formats::TModeType m_flow = formats::TModeType::R;
    bool m_isReversePulse = false;
    double m_testTime = 0;
    Amount m_sinceCharge;
};

} // namespace datamgmt
