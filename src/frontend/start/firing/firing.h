#pragma once

#include "frontend/start/firing/firingsupply.h"

namespace frontend::start {

struct FiringWaits {
    Pause pause;
    std::function<void()> beyondCancel; // called before the supply is switched on
};

// Gets the supplies ready on a tester that fires thermal batteries, and tells what stands in the way. False
// when the test must not start.
bool prepareFiring(double volts, const FiringWaits &waits);

} // namespace frontend::start
