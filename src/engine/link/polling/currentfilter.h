#pragma once

#include "engine/base/unit.h"
#include "records/forward.h"

// On system type 5 a channel's current is a running mean, which begins anew with each step.
namespace engine::link {

Unit &currentFilterUnit();

// Puts the mean into `reading`. Returns false when that tells nothing that the channel's status record
// doesn't.
bool filterCurrent(int channel, records::VBchInfoType &reading);
// For a step whose own current begins only now: the mean begins anew with the next reading.
void forgetMeanCurrent(int channel);

} // namespace engine::link
