#pragma once

#include "engine/base/unit.h"
#include "engine/customer/pelmar/criteria.h"

// Judges running tests by their data points. A failure sends the test to its last End step, where it gets its
// verdict and its result file.
namespace engine::customer {

Unit &pelmarDataUnit();

TPelmarData &PelmarData(int channel);

// Does nothing while the test's criteria are loaded.
void LoadPelmarData(int channel);
void UpdatePelmarData(int channel);
void forgetTestsOfAvailableChannels();

} // namespace engine::customer
