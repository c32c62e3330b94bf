#pragma once

#include "formats/datafile/ng/ngchannel.h"
#include "formats/procedure/firmwaresteps.h"

namespace formats::ng {

// The board's step table as readable rows; row 0 holds no step.
std::vector<StepParamStr> DecodeFWProcedure(std::span<const TFWTest> steps, const Channel &channel);

} // namespace formats::ng
