#pragma once

#include "testing/soak/laboratory/ledger.h"
#include "testing/soak/soak.h"

namespace soak {

// Holds the data files against what the boards handed out. `kills` are the moments at which the program died.
void auditFiles(const Plan &plan, const std::vector<BoardLedger> &ledgers, const std::vector<double> &kills,
                Outcome &outcome);

} // namespace soak
