#pragma once

#include "calibration/core/session.h"

namespace calibration {

// The end of every run, also of one that is stopped in the middle: nothing of it is sent any more, its
// channels go off, then the equipment is at rest. `done` gets the first failure, after all has been tried.
void haltRun(Session &session, Sequence &steps, const std::vector<int> &channels, Done done);

} // namespace calibration
