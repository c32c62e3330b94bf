#pragma once

#include "platform/result.h"
#include "records/forward.h"

namespace engine::start {

// A test that an earlier run of the program has left on the channel, with its procedure. `published` is the
// channel's last status from that run.
Result<void> takeUpTest(int channel, const records::chInfoType &published);

// The record of its stop may be missing, as after a power cut, and a test may have recorded nothing since its
// start or resume. Until its board has answered, it would pass for a running one, or for an ended or stopped
// one; without its data file for none.
void takeUpMode(int channel);

} // namespace engine::start
