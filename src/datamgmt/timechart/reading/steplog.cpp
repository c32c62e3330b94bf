/*
 * Tells for each record which step it belongs to, without an entry per record. take() begins a run
 * when the step or section changes; a run holds its first record and the index of its facts, which
 * steps that come again share within their section. Walk::at() only moves forward through the
 * runs, so it needs ascending records.
 */
#include "datamgmt/timechart/reading/steplog.h"

#include "formats/datafile/cycles/halfcycles.h"
#include "formats/datafile/modecodes.h"
#include "platform/texts/numbers.h"

#include <ranges>

namespace datamgmt {
namespace {

bool isLevel(const formats::StepParamStr &step)
{
    return datastore::says(step.SType, u"Pls Dis") && datastore::says(step.Ends[1].SType, u"");
}

StepFacts factsOf(const datastore::SectionFacts &section, int StepNum)
{
    constexpr int mostLevels = 16;
    constexpr double millisecondsPerSecond = 1000;
    const formats::StepParamStr &step = section.step(StepNum);
    StepFacts facts{.load = step};
    if (isLevel(step)) {
        // The value is in milliseconds: "500" gives 0.5 s, and a text that is no number gives 0.
        facts.levelTime = platform::parseFloat(step.Ends[0].Value).value_or(0) / millisecondsPerSecond;
        // Looks back for the nearest step that isn't such a pulse. If steps 3 to 5 are pulses and
        // 2 isn't, step 5 gets level 3. The test for StepNum == level ends the search before step
        // 0, and from the 17th pulse in a row on the level stays 0.
        for (int level = 1; level <= mostLevels && !facts.pulseLevel; ++level) {
            if (StepNum == level || !isLevel(section.step(StepNum - level)))
                facts.pulseLevel = level;
        }
    }
    facts.isRelayDelayed = section.step(StepNum + 1).Listing.contains(u"[RELAYDELAY]", Qt::CaseInsensitive);
    return facts;
}

// As one that the file doesn't tell may.
bool procedureMayCharge(const datastore::SectionFacts &section)
{
    const int steps = section.header.TestStepNum;
    return steps < 1 || std::ranges::any_of(std::views::iota(1, steps + 1), [&](int StepNum) {
               return formats::mayCharge(section.step(StepNum).SType);
           });
}

} // namespace

void StepLog::take(const datastore::RecordStore &store, const datastore::SectionFacts &section)
{
    using namespace formats;
    const auto &[StepNum, EndCode] = std::tie(store.records.last().StepNum, store.records.last().EndCode);
    m_hasPulses = m_hasPulses || EndCode == endcode::pulseFirstLevel || EndCode == endcode::pulseSecondLevel;
    // The same number means another step in a new section, so the known facts are dropped and a
    // run begins in any case. m_facts keeps the old ones, to which earlier runs still refer.
    if (section.header.HeaderIndex != m_headerIndex) {
        m_headerIndex = section.header.HeaderIndex;
        m_known.clear();
        m_mayCharge = m_mayCharge || procedureMayCharge(section);
    } else if (StepNum == m_stepNum) {
        return;
    }
    m_stepNum = StepNum;
    if (size_t(StepNum) >= m_known.size())
        m_known.resize(size_t(StepNum) + 1);
    std::optional<quint32> &facts = m_known[size_t(StepNum)];
    if (!facts) {
        facts = quint32(m_facts.size());
        m_facts.push_back(factsOf(section, StepNum));
        m_facts.back().onlyDischarges = !m_mayCharge;
        m_hasPulses = m_hasPulses || m_facts.back().pulseLevel > 0;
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
