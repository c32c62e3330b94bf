#pragma once

#include "viewer/core/checks/finding.h"

namespace viewer {

// Looks for what a healthy test doesn't write: gaps, disorder, and end codes out of their pattern.
class RecordChecks
{
public:
    // On the store's last record, for each one in turn.
    void RunRecordChecks(const RecordStore &store, const SectionFacts &section, Findings &findings);

private:
    bool m_lastStepWasCall = false;
};

// For a test that is no longer active.
std::optional<Finding> checkEndOfData(const RecordStore &store);

} // namespace viewer
