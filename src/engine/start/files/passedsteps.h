#pragma once

#include "formats/procedure/steprows.h"

#include <vector>

namespace engine::start {

// The E-Chamber steps that lie before this one (from 0) of the channel's procedure, in what those steps call
// and in what has called the procedure, the last one first. None if it is such a step itself.
std::vector<formats::StepParamStr> passedChamberSteps(int channel, int step);

} // namespace engine::start
