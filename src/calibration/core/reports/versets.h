#pragma once

#include "calibration/core/results/criteria.h"

namespace calibration {

// VerSet.cfg, with a set for each controller board; what the file lacks has the usual criteria.
Result<std::vector<TVerSet>> loadVerSets(const Tester &tester);
Result<void> saveVerSets(const Tester &tester, const std::vector<TVerSet> &sets);

} // namespace calibration
