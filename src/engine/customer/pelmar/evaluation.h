#pragma once

#include "engine/base/unit.h"
#include "engine/customer/pelmar/criteria.h"

// Judges running tests by their data points. A failure sends the test to its last End step, where it gets its
// verdict and its result file.
namespace engine::customer {

Unit &pelmarDataUnit();

TPelmarData &PelmarData(int channel);

void LoadPelmarData(int channel); // when its procedure has been read
void UpdatePelmarData(int channel);
void sendFailedTestsToEnd(); // again, since the first jump may have been lost
void forgetTestsOfAvailableChannels();

} // namespace engine::customer
