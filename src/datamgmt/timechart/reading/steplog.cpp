#include "datamgmt/timechart/reading/steplog.h"

namespace datamgmt {

void StepLog::take(const datastore::RecordStore &store, const datastore::SectionFacts &section)
{
    const int StepNum = store.records.last().StepNum;
    if (section.header.HeaderIndex != m_headerIndex) {
        m_headerIndex = section.header.HeaderIndex;
        m_known.clear();
    } else if (StepNum == m_stepNum) {
        return;
    }
    m_stepNum = StepNum;
    if (size_t(StepNum) >= m_known.size())
        m_known.resize(size_t(StepNum) + 1);
    std::optional<quint32> &facts = m_known[size_t(StepNum)];
    if (!facts) {
        facts = quint32(m_facts.size());
        m_facts.push_back({.load = section.step(StepNum)});
    }
    m_runs.push_back({quint32(store.records.size() - 1), *facts});
}

const StepFacts &StepLog::Walk::at(quint32 record)
{
    while (m_run + 1 < m_log->m_runs.size() && m_log->m_runs[m_run + 1].firstRecord <= record)
        ++m_run;
    return m_log->m_facts[m_log->m_runs[m_run].facts];
}

} // namespace datamgmt
