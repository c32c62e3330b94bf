#pragma once

#include "engine/customer/pelmar/criteria.h"
#include "platform/result.h"

namespace engine::customer {

// At the first data point of the last End step.
void giveVerdict(TPelmarData &data);

QString pelmarResultFolder();
// Under the name of the channel's data file; without one nothing is written.
Result<void> MakePelmarFile(int channel, const TPelmarData &data);

} // namespace engine::customer
