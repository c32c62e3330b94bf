#pragma once

#include "datastore/loadtime.h"
#include "datastore/recordstore.h"
#include "datastore/sectionfacts.h"

#include <deque>

namespace datamgmt {

// What the chart needs to know of a procedure's step.
struct StepFacts {
    datastore::StepLoad load;
    int pulseLevel = 0;          // 1 to 16 in a run of single pulses, which are the levels of one; else 0
    double levelTime = 0;        // s, of such a pulse
    bool isRelayDelayed = false; // a pulse that fires here comes two steps later
    bool onlyDischarges = false; // so does the test, by all of its procedures up to here
};

// The steps that a file's records belong to, each of the procedure of its own section.
class StepLog
{
public:
    // For each record in turn, which is the store's last.
    void take(const datastore::RecordStore &store, const datastore::SectionFacts &section);

    // Whether the curves of voltage, current and the like have several lines.
    bool hasPulses() const { return m_hasPulses; }

    // Of records in ascending order.
    class Walk
    {
    public:
        explicit Walk(const StepLog &log) : m_log(&log) {}
        const StepFacts &at(quint32 record);
        bool isFirstOfStep(quint32 record) const { return m_log->m_runs[m_run].firstRecord == record; }

    private:
        const StepLog *m_log;
        size_t m_run = 0;
    };

private:
    struct Run {
        quint32 firstRecord, facts;
    };
    std::vector<Run> m_runs;
    bool m_hasPulses = false, m_mayCharge = false;
    std::deque<StepFacts> m_facts;
    int m_headerIndex = -1, m_stepNum = -1;      // of the last record
    std::vector<std::optional<quint32>> m_known; // facts of this section's steps
};

} // namespace datamgmt
