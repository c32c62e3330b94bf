#pragma once

#include "viewer/core/checks/finding.h"

namespace viewer {

struct ToleranceChoice {
    Review power = Review::Off, resistance = Review::Off;
    bool CheckTolerance = false; // the group that was clicked last is on

    bool operator==(const ToleranceChoice &) const = default;
};

// Whether the store's last record has the power or resistance that its step asked for, within 0.02 %.
void runToleranceChecks(const RecordStore &store, const SectionFacts &section, const ToleranceChoice &choice,
                        Findings &findings);

} // namespace viewer
